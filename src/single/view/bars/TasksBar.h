#pragma once

#include "base/Static.h"
#include "display/Image.h"
#include "events/ScoreEvent.h"
#include "systems/tasks/TasksSystem.h"
#include "text/TextField.h"
#include "view/bars/LevelBar.h"

/// Shows how far the attempt's task is: the gems of the golden pair fly here. Made anew for each attempt.
class TasksBar : public LevelBar {
public:
    /// The board does not come to rest before.
    inline static Static<bool> HAS_RUNNING_ANIMATION{false};

    explicit TasksBar(EventSender& dispatcher);

    /// In the middle of its picture; none without a task. Whatever counts flies there, above all bars.
    Container* counter() const { return _counter.get(); }
    /// Around the counter of this task on the stage; nothing when it is not played for.
    Rect getTaskAsTutorialBubble(const std::string& task) const;

protected:
    void setupListeners() override;

private:
    std::string _type; // of the task; empty when there is none
    Ref<Image> _box;
    Ref<Container> _counter;
    Ref<TextField> _amount;
    int _landed = 0; // gems of the golden pair
    int _flying = 0;
    bool _isOver = false;

    const TaskControl* control() const;
    void showAmount();
    void onTasksUpdate(const ScoreEvent::Tasks& event);
    void onTasksUndo();
    void onShown(ITile* golden);
    void flyDiamond(ITile& golden);
    void onDiamondLanded();
    void settle();
    void tellStable();
    void onEndGame() { _isOver = true; }
};
