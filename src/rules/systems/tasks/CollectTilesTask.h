#pragma once

#include "systems/tasks/TaskControl.h"

/// The task to clear the whole board.
class CollectTilesTask : public TaskControl {
public:
    using TaskControl::TaskControl;

    void finishInit() override { _task->amount = _grid.countTiles(); }
    bool countsTile(const ITile&) const override { return true; }
    bool countsTilesWhenMatched() const override { return false; }
};
