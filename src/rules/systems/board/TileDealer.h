#pragma once

#include "model/vos/LevelVO.h"
#include "systems/board/TileGrid.h"

/// Gives the tiles of a board their symbols. Used for a single deal.
class TileDealer {
public:
    explicit TileDealer(const std::vector<std::string>& excludedTiles);

    /// Gives symbols to the tiles whose pairs the level's designer fixed. Positions without a tile are ignored.
    void prepareFixedPairs(const TileGrid& grid, const std::vector<FixedTiles>& pairs);
    /// Gives symbols to all tiles that have neither a symbol nor a task. Entry i of `duplicate` says how many symbols
    /// lie on 2 × (i + 1) tiles each. Remaining tiles get symbols in pairs; a last single tile gets none.
    void setTiles(const TileGrid& grid, const LevelVO::Symbols& duplicate);

private:
    std::vector<std::string> _tileSet; // symbols that this deal has not used yet

    std::string getNextSymbol() const;
    void createPair(const TileGrid::Tiles& tiles, const std::string& symbol, bool isFixed = false);
    std::string checkSymbol(const std::string& symbol);
};
