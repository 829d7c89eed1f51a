#pragma once

#include "model/vos/LevelVO.h"
#include "systems/board/TileGrid.h"

#include <algorithm>

/// Base of the tasks. Marks tiles of the board and decides which removed tiles count for the task.
class TaskControl {
public:
    TaskControl(std::shared_ptr<TaskVO> task, const LevelVO& level, const TileGrid& grid)
        : _task(std::move(task)), _level(level), _grid(grid)
    {
    }
    virtual ~TaskControl() = default;

    const TaskVO& task() const { return *_task; }
    int remainingAmount() const { return std::max(0, _task->amount - _task->achieved); }
    bool isComplete() const { return remainingAmount() == 0; }

    /// Marks the task's tiles after a deal, and lowers the task's amount if the board has fewer of them.
    virtual void finishInit() = 0;
    /// Called after tiles have moved. During a deal the marks keep their positions; from the call with `hasDealEnded`
    /// on, they move with their tiles.
    virtual void restoreTasks(bool /*hasDealEnded*/) {}

    virtual bool countsTile(const ITile& tile) const = 0;
    /// True if a tile counts when it is matched, false if it counts after its animation.
    virtual bool countsTilesWhenMatched() const { return true; }
    void addProgress(int tiles) { _task->achieved += tiles; }

protected:
    const std::shared_ptr<TaskVO> _task;
    const LevelVO& _level;
    const TileGrid& _grid;
};
