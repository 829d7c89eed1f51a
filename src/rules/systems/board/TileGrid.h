#pragma once

#include "systems/board/BoardConfig.h"
#include "systems/board/ITile.h"

#include <array>
#include <vector>

/// Knows which tile is at which position, and which tiles are free. Simulations work on a copy of the board's grid.
class TileGrid {
public:
    using Tiles = std::vector<ITile*>;
    static constexpr int UP = 1, DOWN = -1;

    TileGrid() : _cells(size_t{BoardConfig::MAX_LAYERS} * BoardConfig::ROWS * BoardConfig::COLUMNS) {}

    void addTile(ITile& tile);
    void removeTile(ITile& tile);
    void moveTile(ITile& tile, const TilePlace& place);

    /// The tile that covers the cell; null if the cell is empty or outside the grid.
    ITile* getTile(int layer, int posY, int posX) const;
    /// The tiles that cover these positions, each listed once.
    Tiles getTiles(const std::vector<TilePlace>& places) const;
    const Tiles& layerTiles(int layer) const { return _layerTiles[static_cast<size_t>(layer)]; }
    /// All tiles, the lowest layer first.
    Tiles getAllTilesByArray() const;
    int countTiles() const;

    /// A tile is free if no tile lies on top of it, and if its left or its right side is open.
    bool isSelectableTile(const ITile& tile) const;
    bool isFullCovered(const ITile& tile) const;
    Tiles getSelectableTiles() const;

    /// All tiles above the tile, layer by layer; or with `DOWN` all tiles below it.
    Tiles getStackOfAllTiles(const ITile& tile, int direction = UP) const;
    /// For each free tile, the tile itself and all tiles below it.
    std::vector<Tiles> piles() const;

    // ---- direct neighbours, each listed once
    Tiles above(const ITile& tile) const { return overlappingTiles(tile, tile.place.layer + 1); }
    Tiles below(const ITile& tile) const { return overlappingTiles(tile, tile.place.layer - 1); }
    Tiles leftOf(const ITile& tile) const { return tilesInColumn(tile, tile.place.posX - 1); }
    Tiles rightOf(const ITile& tile) const { return tilesInColumn(tile, tile.place.posX + 2); }
    /// The neighbours that may become free or visible when the tile is removed.
    Tiles getAllSurroundTiles(const ITile& tile) const;

private:
    std::vector<ITile*> _cells; // ordered by layer, row and column
    std::array<Tiles, BoardConfig::MAX_LAYERS> _layerTiles;

    Tiles overlappingTiles(const ITile& tile, int layer) const;
    Tiles tilesInColumn(const ITile& tile, int posX) const;
    bool hasTileInColumn(const ITile& tile, int posX) const;
};
