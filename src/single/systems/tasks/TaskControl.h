#pragma once

#include "model/vos/LevelVO.h"
#include "systems/board/TileGrid.h"

/// One kind of task: which tiles of a board it marks.
class TaskControl {
public:
    TaskControl(TaskVO& task, const LevelVO& level, const TileGrid& grid) : _task(task), _level(level), _grid(grid) {}
    virtual ~TaskControl() = default;

    /// Marks the tiles of a fresh deal, and asks for no more than there are.
    virtual void finishInit() = 0;
    /// After tiles have changed places. When the deal has ended, marks go with their tiles from then on.
    virtual void restoreTasks(bool /*hasDealEnded*/) {}

protected:
    TaskVO& _task; // of this attempt
    const LevelVO& _level;
    const TileGrid& _grid;
};
