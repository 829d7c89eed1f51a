#pragma once

#include "systems/board/BoardConfig.h"
#include "systems/board/ITile.h"

#include <array>
#include <vector>

/// Which tile stands where, and which are free. The board has one, and whoever thinks ahead plays on a copy.
class TileGrid {
public:
    using Tiles = std::vector<ITile*>;
    static constexpr int UP = 1, DOWN = -1;

    TileGrid() : _cells(size_t{BoardConfig::MAX_LAYERS} * BoardConfig::ROWS * BoardConfig::COLUMNS) {}

    void addTile(ITile& tile);
    void removeTile(ITile& tile);
    void moveTile(ITile& tile, const TilePlace& place);

    /// The tile that covers the cell; none outside the grid.
    ITile* getTile(int layer, int posY, int posX) const;
    /// Those that stand there, each once.
    Tiles getTiles(const std::vector<TilePlace>& places) const;
    const Tiles& layerTiles(int layer) const { return _layerTiles[static_cast<size_t>(layer)]; }
    /// The lowest layer first.
    Tiles getAllTilesByArray() const;
    int countTiles() const;

    /// The free rule: nothing lies on the tile, and nothing touches it on the left or nothing on the right.
    bool isSelectableTile(const ITile& tile) const;
    bool isFullCovered(const ITile& tile) const;
    Tiles getSelectableTiles() const;

    /// All that lies on the tile, layer after layer; or under it.
    Tiles getStackOfAllTiles(const ITile& tile, int direction = UP) const;
    /// Each free tile with all that lies under it.
    std::vector<Tiles> piles() const;

    /// Neighbours, each once.
    Tiles above(const ITile& tile) const { return covering(tile, tile.place.layer + 1); }
    Tiles below(const ITile& tile) const { return covering(tile, tile.place.layer - 1); }
    Tiles leftOf(const ITile& tile) const { return beside(tile, tile.place.posX - 1); }
    Tiles rightOf(const ITile& tile) const { return beside(tile, tile.place.posX + 2); }
    /// All that can become free or be seen when the tile leaves.
    Tiles getAllSurroundTiles(const ITile& tile) const;

private:
    std::vector<ITile*> _cells; // by layer, row and column
    std::array<Tiles, BoardConfig::MAX_LAYERS> _layerTiles;

    Tiles covering(const ITile& tile, int layer) const;
    Tiles beside(const ITile& tile, int posX) const;
    bool isTouched(const ITile& tile, int posX) const;
};
