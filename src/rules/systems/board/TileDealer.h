#pragma once

#include "model/vos/LevelVO.h"
#include "systems/board/TileGrid.h"

/// Gives the tiles of a board their symbols, for one deal.
class TileDealer {
public:
    explicit TileDealer(const std::vector<std::string>& excludedTiles);

    /// What the level's designer put together. A place without a tile is passed over.
    void prepareFixedPairs(const TileGrid& grid, const std::vector<FixedTiles>& pairs);
    /// Deals to all tiles that have neither a symbol nor a task. Entry i of the list is how many symbols lie on
    /// 2 × (i + 1) tiles each; what it leaves over is dealt in pairs, and a last single tile stays blank.
    void setTiles(const TileGrid& grid, const LevelVO::Symbols& duplicate);

private:
    std::vector<std::string> _tileSet; // symbols that are still to be had

    std::string getNextSymbol() const;
    void createPair(const TileGrid::Tiles& tiles, const std::string& symbol, bool isFixed = false);
    std::string checkSymbol(const std::string& symbol);
};
