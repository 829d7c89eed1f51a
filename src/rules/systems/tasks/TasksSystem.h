#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "systems/tasks/TaskControl.h"

#include <functional>

/// The tasks of an attempt, on its board: one in a level, none in a house.
class TasksSystem : public Owner, public Current<TasksSystem> {
public:
    /// The level's task by the number of its chests that the player has opened already.
    static constexpr std::array ORDER_BY_CHESTS{TaskVO::COLLECT_GOLDEN_TASK, TaskVO::COLLECT_GEMS_TASK,
                                                TaskVO::COLLECT_TILES_TASK};
    using Tiles = TileGrid::Tiles;
    using Controls = std::map<std::string, std::unique_ptr<TaskControl>>;

    TasksSystem(const LevelVO& level, const TileGrid& grid, EventSender& dispatcher)
        : _level(level), _grid(grid), _dispatcher(dispatcher)
    {
    }

    /// Replaces all tasks. `isEasy` lowers the number of gems.
    void init(const AttemptTasks& tasks, bool isEasy = false);
    const Controls& taskControls() const { return _taskControls; }
    bool hasTask(const std::string& type) const { return _taskControls.contains(type); }
    bool hasGoldenTask() const { return hasTask(TaskVO::COLLECT_GOLDEN_TASK); }
    bool isCollectTilesOnly() const { return hasTask(TaskVO::COLLECT_TILES_TASK); }

    void finishInit(const std::string& type);
    void restoreTasks(bool hasDealEnded);

    /// Counts removed tiles for the tasks. Has to be called twice: with `areMatched` right after the match, and without
    /// it after the tiles' animation, because some tasks count tiles only then. Returns the type of the task for each
    /// tile that counted.
    std::vector<std::string> checkTasks(const Tiles& tiles, bool areMatched);
    /// Subtracts tiles that an undo has restored.
    void undo(const Tiles& tiles);
    /// Call this before the remaining tiles of a won level are cleared, so that they no longer send events.
    void startClearingLeftovers() { _isClearingLeftovers = true; }

    bool isTaskComplete(const std::string& type) const;
    /// Like `isAllTasksDone`, but false if there are no tasks.
    bool isFinishTasksDone() const { return !_taskControls.empty() && isAllTasksDone(); }
    bool isAllTasksDone() const;
    /// The golden pair was found. The level ends after the animation of its diamonds.
    bool goldenAnimationRun() const { return isTaskComplete(TaskVO::COLLECT_GOLDEN_TASK); }

    /// Called when the animation of a counted tile ends. `golden` is the golden tile whose diamond has to fly to the
    /// task's bar, or null.
    using OnShown = std::function<void(const TaskControl& control, ITile* golden)>;
    /// Plays the animations for the task types that `checkTasks` has returned. `isFinish` is true for a tile that was
    /// removed by a single tap, which only counts for `COLLECT_TILES_TASK`.
    void showTasksAnimation(const std::vector<std::string>& types, bool isFinish, const OnShown& onShown);
    bool hasAnimation() const { return _runningAnimationCount > 0; }
    /// Prevents the `BOARD_STABLE` event that follows an animation, because the board has begun to move again.
    void cancelBoardStableEvent() { cancelLater(&TasksSystem::sendBoardStableEvent); }

private:
    const LevelVO& _level;
    const TileGrid& _grid;
    EventSender& _dispatcher;
    Controls _taskControls;
    Tiles _goldenTiles; // matched golden tiles whose diamond animation has not begun
    int _runningAnimationCount = 0;
    bool _isClearingLeftovers = false;

    std::unique_ptr<TaskControl> createTaskByType(const std::shared_ptr<TaskVO>& task, bool isEasy) const;
    void sendBoardStableEvent();
};
