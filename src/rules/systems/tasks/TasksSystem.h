#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "systems/tasks/TaskControl.h"

#include <functional>

/// What an attempt plays for, on its board: one task in a level, none in a point of interest.
class TasksSystem : public Owner, public Current<TasksSystem> {
public:
    /// Which one, by how many of the level's items the player has got already.
    static constexpr std::array ORDER_BY_CHESTS{TaskVO::COLLECT_GOLDEN_TASK, TaskVO::COLLECT_GEMS_TASK,
                                                TaskVO::COLLECT_TILES_TASK};
    using Tiles = TileGrid::Tiles;
    using Controls = std::map<std::string, std::unique_ptr<TaskControl>>;

    TasksSystem(const LevelVO& level, const TileGrid& grid, EventSender& dispatcher)
        : _level(level), _grid(grid), _dispatcher(dispatcher)
    {
    }

    /// Their amounts become those of the board.
    void init(const AttemptTasks& tasks, bool isEasy = false);
    const Controls& taskControls() const { return _taskControls; }
    bool hasTask(const std::string& type) const { return _taskControls.contains(type); }
    bool hasGoldenTask() const { return hasTask(TaskVO::COLLECT_GOLDEN_TASK); }
    bool isCollectTilesOnly() const { return hasTask(TaskVO::COLLECT_TILES_TASK); }

    // The deal.

    void finishInit(const std::string& type);
    void restoreTasks(bool hasDealEnded);

    // Play.

    /// Counts tiles that were matched, or that are gone now. Names the tasks, once for each tile that counts.
    std::vector<std::string> checkTasks(const Tiles& tiles, bool areMatched);
    /// Counts tiles out again that came back.
    void undo(const Tiles& tiles);
    /// The level's aim is reached: what goes now is only cleared away.
    void setLeftovers() { _areLeftovers = true; }

    bool isTaskComplete(const std::string& type) const;
    /// There is one, and it is done.
    bool isFinishTasksDone() const { return !_taskControls.empty() && isAllTasksDone(); }
    bool isAllTasksDone() const;
    /// The golden pair was found, so the rest is a show.
    bool goldenAnimationRun() const { return isTaskComplete(TaskVO::COLLECT_GOLDEN_TASK); }

    // What the player sees of it.

    /// Told when it has been seen that a tile counted; a golden one is named, for its diamond is to be fetched.
    using OnShown = std::function<void(const TaskControl& control, ITile* golden)>;
    /// For the tasks that `checkTasks` has named. Of tiles that go alone only those of the whole board count.
    void showTasksAnimation(const std::vector<std::string>& types, bool isFinish, const OnShown& onShown);
    bool hasAnimation() const { return _animations > 0; }
    /// The board is not said to be at rest by this system, for something goes on.
    void cancelStable() { cancelLater(&TasksSystem::tellStable); }

private:
    const LevelVO& _level;
    const TileGrid& _grid;
    EventSender& _dispatcher;
    Controls _taskControls;
    Tiles _goldenTiles; // that were matched and have not shown their diamonds yet
    int _animations = 0;
    bool _areLeftovers = false;

    std::unique_ptr<TaskControl> createTaskByType(const std::shared_ptr<TaskVO>& task, bool isEasy) const;
    void tellStable();
};
