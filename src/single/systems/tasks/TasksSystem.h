#pragma once

#include "systems/tasks/TaskControl.h"

/// What an attempt plays for, on its board: one task in a level, none in a point of interest.
class TasksSystem {
public:
    /// Which one, by how many of the level's items the player has got already.
    static constexpr std::array ORDER_BY_CHESTS{TaskVO::COLLECT_GOLDEN_TASK, TaskVO::COLLECT_GEMS_TASK,
                                                TaskVO::COLLECT_TILES_TASK};

    TasksSystem(const LevelVO& level, const TileGrid& grid) : _level(level), _grid(grid) {}

    /// Their amounts become those of the board.
    void init(const AttemptTasks& tasks);

    void finishInit(const std::string& type);
    void restoreTasks(bool hasDealEnded);
    bool hasGoldenTask() const { return _taskControls.contains(TaskVO::COLLECT_GOLDEN_TASK); }

private:
    const LevelVO& _level;
    const TileGrid& _grid;
    std::map<std::string, std::unique_ptr<TaskControl>> _taskControls;

    std::unique_ptr<TaskControl> createTaskByType(const std::shared_ptr<TaskVO>& task) const;
};
