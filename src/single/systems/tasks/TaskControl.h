#pragma once

#include "model/vos/LevelVO.h"
#include "systems/board/TileGrid.h"

/// One kind of task: which tiles of a board it marks.
class TaskControl {
public:
    TaskControl(std::shared_ptr<TaskVO> task, const LevelVO& level, const TileGrid& grid)
        : _task(std::move(task)), _level(level), _grid(grid)
    {
    }
    virtual ~TaskControl() = default;

    /// Marks the tiles of a fresh deal, and asks for no more than there are.
    virtual void finishInit() = 0;
    /// After tiles have changed places. When the deal has ended, marks go with their tiles from then on.
    virtual void restoreTasks(bool /*hasDealEnded*/) {}

protected:
    const std::shared_ptr<TaskVO> _task; // of this attempt
    const LevelVO& _level;
    const TileGrid& _grid;
};
