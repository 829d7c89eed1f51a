#pragma once

#include "systems/board/TileGrid.h"

/// The board as `PredictPairSystem` uses it to simulate a deal.
class IAbstractBoard {
public:
    virtual TileGrid& grid() = 0;
    /// Swaps the positions of the tiles.
    virtual void reshuffleTiles() = 0;
    /// Deals all symbols again.
    virtual void predictTilesAgain() = 0;
    /// Keeps the gems at their positions after tiles have moved.
    virtual void restoreTasks() = 0;

protected:
    ~IAbstractBoard() = default;
};
