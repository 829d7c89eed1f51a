#pragma once

#include "systems/board/TileGrid.h"

/// What the simulation of a deal may do with a board.
class IAbstractBoard {
public:
    virtual TileGrid& grid() = 0;
    /// Lays the tiles out on each other's places.
    virtual void reshuffleTiles() = 0;
    /// Deals all symbols anew.
    virtual void predictTilesAgain() = 0;
    /// Puts the marks of the level's task back to their places after tiles have moved.
    virtual void restoreTasks() = 0;

protected:
    ~IAbstractBoard() = default;
};
