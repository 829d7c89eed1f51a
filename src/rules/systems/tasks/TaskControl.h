#pragma once

#include "model/vos/LevelVO.h"
#include "systems/board/TileGrid.h"

#include <algorithm>

/// One kind of task: which tiles of a board it marks, and which count for it when they go.
class TaskControl {
public:
    TaskControl(std::shared_ptr<TaskVO> task, const LevelVO& level, const TileGrid& grid)
        : _task(std::move(task)), _level(level), _grid(grid)
    {
    }
    virtual ~TaskControl() = default;

    const TaskVO& task() const { return *_task; }
    int left() const { return std::max(0, _task->amount - _task->achieved); }
    bool isComplete() const { return left() == 0; }

    /// Marks the tiles of a fresh deal, and asks for no more than there are.
    virtual void finishInit() = 0;
    /// After tiles have changed places. When the deal has ended, marks go with their tiles from then on.
    virtual void restoreTasks(bool /*hasDealEnded*/) {}

    virtual bool hasTile(const ITile& tile) const = 0;
    /// Tiles count as soon as they are matched; or else when they are gone from the screen.
    virtual bool countsAtMatch() const { return true; }
    void count(int tiles) { _task->achieved += tiles; }

protected:
    const std::shared_ptr<TaskVO> _task; // of this attempt
    const LevelVO& _level;
    const TileGrid& _grid;
};
