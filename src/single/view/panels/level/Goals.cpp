/*
 * Builds one row for each task result, with a holder for success or failure and an icon and text
 * chosen by the task's type.
 */
#include "view/panels/level/Goals.h"

#include "managers/LangManager.h"
#include "model/LevelsModel.h"
#include "ui/LayoutParts.h"

Goals::Goals(const GameEndVO& game) : Group(VERTICAL_LAYOUT, 3)
{
    // In other modes the group stays empty, which `LevelEndPanel` treats like a short list.
    if (LevelsModel::current().getMode(game.levelNo) != LevelVO::NORMAL_LEVEL)
        return;
    for (const GameEndVO::TaskResult& task : game.taskResults) {
        const Ref<Container> row = make<Container>();
        const LayoutParts parts(*row, "Goals");
        parts.image("goalHolder", task.isComplete ? "panels/goalSupportCompleted" : "panels/goalSupportFailed");
        parts.fittedImage("goalIcon", "tasks/" + task.type + "Icon");
        parts.text("txtGoal", LangManager::current().getLang("task_" + task.type));
        addChild(row);
    }
}
