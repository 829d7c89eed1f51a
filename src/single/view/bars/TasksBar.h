#pragma once

#include "base/Static.h"
#include "display/Image.h"
#include "events/ScoreEvent.h"
#include "systems/tasks/TasksSystem.h"
#include "text/TextField.h"
#include "view/bars/LevelBar.h"

/// Shows how much of the attempt's task is done. The diamonds of golden tiles fly here. Created again for each attempt.
class TasksBar : public LevelBar {
public:
    /// True while diamonds fly to this bar or its number changes. The game does not check for the end of the attempt
    /// before this is over.
    inline static Static<bool> HAS_RUNNING_ANIMATION{false};

    explicit TasksBar(EventSender& dispatcher);

    /// The middle of the task's icon, to which counted tiles fly above all bars. Null without a task.
    Container* tileFlightTarget() const { return _tileFlightTarget.get(); }
    /// The bar in stage coordinates, for a tutorial to highlight; empty if `task` is not the task of the attempt.
    Rect getTaskAsTutorialBubble(const std::string& task) const;

protected:
    void setupListeners() override;

private:
    std::string _taskType; // empty without a task
    Ref<Image> _boxImage;
    Ref<Container> _tileFlightTarget;
    Ref<TextField> _txtAmount;
    int _landedDiamonds = 0; // diamonds of the golden pair that have reached the bar
    int _flyingDiamonds = 0;
    bool _hasAttemptEnded = false;

    const TaskControl* taskControl() const;
    void showTaskProgress();
    void onTasksUpdate(const ScoreEvent::Tasks& event);
    void onTasksUndo();
    void onTaskAnimationEnd(ITile* golden);
    void animateDiamondToBar(ITile& golden);
    void onDiamondLanded();
    void scheduleBoardStableEvent();
    void sendBoardStable();
    void onEndGame() { _hasAttemptEnded = true; }
};
