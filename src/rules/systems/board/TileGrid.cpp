/*
 * Keeps two views of the same tiles in step: a flat array of cells, in which a tile fills a square
 * of two by two, and a list of tiles for each layer. Adding and removing change both views, and a
 * move does one after the other. Lookups by position read the cells, while counts and listings
 * read the layer lists. The grid holds plain pointers, so a copied grid shares the tiles and their
 * `place` with the original.
 */
#include "systems/board/TileGrid.h"

#include <algorithm>

namespace {

/// Row and column offsets of the cells that a tile covers.
constexpr std::array<std::pair<int, int>, 4> TILE_CELLS{{{0, 0}, {0, 1}, {1, 0}, {1, 1}}};

bool isInsideGrid(int layer, int posY, int posX)
{
    return layer >= 0 && layer < BoardConfig::MAX_LAYERS && posY >= 0 && posY < BoardConfig::ROWS && posX >= 0 &&
           posX < BoardConfig::COLUMNS;
}

size_t cellIndex(int layer, int posY, int posX)
{
    // With 10 rows and 20 columns, layer 1, row 2, column 3 would give (1 × 10 + 2) × 20 + 3 =
    // 243.
    return static_cast<size_t>((layer * BoardConfig::ROWS + posY) * BoardConfig::COLUMNS + posX);
}

void addIfMissing(TileGrid::Tiles& tiles, ITile* tile)
{
    if (tile && std::ranges::find(tiles, tile) == tiles.end())
        tiles.push_back(tile);
}

} // namespace

void TileGrid::addTile(ITile& tile)
{
    const auto& [layer, posX, posY] = tile.place;
    _layerTiles[static_cast<size_t>(layer)].push_back(&tile);
    for (const auto& [down, across] : TILE_CELLS)
        _cells[cellIndex(layer, posY + down, posX + across)] = &tile;
}

void TileGrid::removeTile(ITile& tile)
{
    const auto& [layer, posX, posY] = tile.place;
    std::erase(_layerTiles[static_cast<size_t>(layer)], &tile);
    // Another tile may have been added over some of these cells in the meantime; its entries must
    // stay.
    for (const auto& [down, across] : TILE_CELLS)
        if (auto& cell = _cells[cellIndex(layer, posY + down, posX + across)]; cell == &tile)
            cell = nullptr;
}

void TileGrid::moveTile(ITile& tile, const TilePlace& place)
{
    // `removeTile` finds the cells through `tile.place`, so it has to run before the new place is
    // set.
    removeTile(tile);
    tile.place = place;
    addTile(tile);
}

ITile* TileGrid::getTile(int layer, int posY, int posX) const
{
    return isInsideGrid(layer, posY, posX) ? _cells[cellIndex(layer, posY, posX)] : nullptr;
}

TileGrid::Tiles TileGrid::getTiles(const std::vector<TilePlace>& places) const
{
    Tiles tiles;
    for (const auto& [layer, posX, posY] : places)
        addIfMissing(tiles, getTile(layer, posY, posX));
    return tiles;
}

TileGrid::Tiles TileGrid::getAllTilesByArray() const
{
    Tiles all;
    for (const Tiles& tiles : _layerTiles)
        all.insert(all.end(), tiles.begin(), tiles.end());
    return all;
}

int TileGrid::countTiles() const
{
    size_t count = 0;
    for (const Tiles& tiles : _layerTiles)
        count += tiles.size();
    return static_cast<int>(count);
}

bool TileGrid::isSelectableTile(const ITile& tile) const
{
    const auto& [layer, posX, posY] = tile.place;
    for (const auto& [down, across] : TILE_CELLS)
        if (getTile(layer + 1, posY + down, posX + across))
            return false;
    // The tile covers two columns: at posX 4 these are 4 and 5, so its sides are columns 3 and 6.
    // A neighbour that touches just one of the two rows blocks a side. Beyond the grid's edge
    // `getTile` gives null, so that side is open.
    return !hasTileInColumn(tile, posX - 1) || !hasTileInColumn(tile, posX + 2);
}

bool TileGrid::isFullCovered(const ITile& tile) const
{
    return std::ranges::all_of(TILE_CELLS, [&](const auto& cell) {
        return getTile(tile.place.layer + 1, tile.place.posY + cell.first, tile.place.posX + cell.second);
    });
}

TileGrid::Tiles TileGrid::getSelectableTiles() const
{
    Tiles free = getAllTilesByArray();
    std::erase_if(free, [this](const ITile* tile) { return !isSelectableTile(*tile); });
    return free;
}

TileGrid::Tiles TileGrid::getStackOfAllTiles(const ITile& tile, int direction) const
{
    Tiles stack = overlappingTiles(tile, tile.place.layer + direction);
    // The list grows while it is walked, so each tile found leads on to the next layer until
    // nothing new overlaps. The loop uses an index because `push_back` may move the elements.
    for (size_t i = 0; i < stack.size(); ++i)
        for (ITile* next : overlappingTiles(*stack[i], stack[i]->place.layer + direction))
            addIfMissing(stack, next);
    return stack;
}

std::vector<TileGrid::Tiles> TileGrid::piles() const
{
    std::vector<Tiles> piles;
    for (ITile* tile : getSelectableTiles()) {
        piles.push_back(getStackOfAllTiles(*tile, DOWN));
        // The search leaves out the tile it starts from. A tile below two free tiles appears in
        // both piles.
        piles.back().insert(piles.back().begin(), tile);
    }
    return piles;
}

TileGrid::Tiles TileGrid::getAllSurroundTiles(const ITile& tile) const
{
    Tiles around = rightOf(tile);
    for (const Tiles& tiles : {leftOf(tile), below(tile)})
        around.insert(around.end(), tiles.begin(), tiles.end());
    return around;
}

TileGrid::Tiles TileGrid::overlappingTiles(const ITile& tile, int layer) const
{
    Tiles found;
    for (const auto& [down, across] : TILE_CELLS)
        addIfMissing(found, getTile(layer, tile.place.posY + down, tile.place.posX + across));
    return found;
}

TileGrid::Tiles TileGrid::tilesInColumn(const ITile& tile, int posX) const
{
    Tiles found;
    for (const int down : {0, 1})
        addIfMissing(found, getTile(tile.place.layer, tile.place.posY + down, posX));
    return found;
}

bool TileGrid::hasTileInColumn(const ITile& tile, int posX) const
{
    const auto& [layer, _, posY] = tile.place;
    return getTile(layer, posY, posX) || getTile(layer, posY + 1, posX);
}
