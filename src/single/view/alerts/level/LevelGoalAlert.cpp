/*
 * Shows one row for each task passed in initObj and sizes the background to fit them. A timer and
 * a touch listener on the stage both lead to closeIfOpen, and whichever comes first closes the
 * alert and hands over the caller's onClose. The flag _isClosed makes the other one harmless.
 */
#include "view/alerts/level/LevelGoalAlert.h"

#include "display/Stage.h"
#include "managers/LangManager.h"
#include "model/LevelsModel.h"
#include "services/EventsMap.h"
#include "touch/Touch.h"
#include "ui/LayoutParts.h"
#include "utils/LayoutManager.h"

#include <algorithm>

static const EventsMap::Route<LevelGoalAlert> route{
    OpenAlertEvent::LEVEL_GOAL_ALERT,
    {{"gold", {.tasks = {{.type = TaskVO::COLLECT_GOLDEN_TASK}}}},
     {"two", {.tasks = {{.type = TaskVO::COLLECT_GEMS_TASK}, {.type = TaskVO::COLLECT_TILES_TASK}}}}}};

namespace {

constexpr double GOALS_VERTICAL_PADDING = 70; // how much higher the background is than all rows
// The rows look centred if they are this much higher, because the background has a thick lower edge.
constexpr double GOALS_UPWARD_OFFSET = 3;

/// A row with the icon and the text of a task.
struct GoalView : Container {
    explicit GoalView(const std::string& task)
    {
        const LayoutParts parts(*this, "GameGoalItem");
        parts.frame("imagesSupport", "panels/imagesSupport", {25, 20, 250, 210});
        // The text key and the icon path are both built from the task's type, so a new type needs
        // a matching text and texture.
        parts.text("txtMessage", LangManager::current().getLang("goal_" + task));
        parts.image("itemsSupport", "panels/itemsSupport");
        parts.fittedImage("icon", "tasks/" + task + "Icon");
    }
};

} // namespace

void LevelGoalAlert::createChildren()
{
    const LayoutParts parts(*this, "LevelGoalAlert");
    parts.mascot("mascot", "panels/levelStartPicture", LevelsModel::SELECTED_MAP)->setTouchable(false);
    support = parts.frame("support", "panels/alertBack", LayoutManager::askRectangle("LevelGoalAlert.support.grid"));
    createGoals(initObj.as<LevelGoalInit>().tasks);
    listen(*stage(), TouchEvent::TOUCH, &LevelGoalAlert::onStageTouch);
    later(DELAY, &LevelGoalAlert::closeIfOpen);
    OAlert::createChildren();
}

void LevelGoalAlert::createGoals(const std::vector<TaskVO>& tasks)
{
    const Ref<Group> goals = addChild(make<Group>(Group::VERTICAL_LAYOUT));
    LayoutManager::apply(goals.get(), "LevelGoalAlert.goals");
    for (const TaskVO& task : tasks)
        goals->addChild(make<GoalView>(task.type));
    // Must follow the loop, because the height comes from the finished rows. Rows of 200 give a
    // background of 270; moved up by 3, they leave 32 above and 38 below.
    support->setHeight(goals->height() + GOALS_VERTICAL_PADDING);
    AlignUtil::centerMiddle(support, goals.get(), {0, -GOALS_UPWARD_OFFSET});
}

void LevelGoalAlert::onStageTouch(const TouchEvent& event)
{
    // Only a new touch counts. A finger that was already down, and now moves or lifts, doesn't
    // close the alert.
    const auto isNew = [](const Touch& touch) { return touch.phase == Touch::Phase::BEGAN; };
    if (std::ranges::any_of(event.touches, isNew))
        closeIfOpen();
}

void LevelGoalAlert::closeIfOpen()
{
    if (!std::exchange(_isClosed, true))
        close(initObj.as<LevelGoalInit>().onClose);
}
