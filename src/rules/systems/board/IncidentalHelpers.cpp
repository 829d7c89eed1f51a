#include "systems/board/IncidentalHelpers.h"

#include "systems/board/BoardUtils.h"
#include "utils/ArrayUtil.h"

#include <algorithm>
#include <map>

namespace {

using Tiles = TileGrid::Tiles;

/// Whether a booster can lie here. False for a covered tile with no tile below it: the player would reach the booster
/// too late.
bool canHoldHelper(const TileGrid& grid, const ITile& tile)
{
    return grid.above(tile).empty() || !grid.below(tile).empty();
}

/// Chooses the tiles that become boosters: at most two of each symbol, beginning with the most frequent symbols.
Tiles chooseHelperTiles(const TileGrid& grid, size_t wanted)
{
    constexpr size_t MAX_TILES_PER_SYMBOL = 2;
    std::map<std::string, Tiles> bySymbol;
    for (ITile* tile : grid.getAllTilesByArray())
        if (tile->task() == ITile::Task::NONE)
            bySymbol[tile->symbol()].push_back(tile);
    std::vector<Tiles> groups;
    for (auto& [symbol, tiles] : bySymbol)
        groups.push_back(ArrayUtil::shuffle(std::move(tiles)));
    std::ranges::stable_sort(groups, std::ranges::greater(), &Tiles::size);

    Tiles chosen;
    for (Tiles& tiles : groups) {
        if (chosen.size() == wanted)
            break;
        std::erase_if(tiles, [&grid](const ITile* tile) { return !canHoldHelper(grid, *tile); });
        tiles.resize(std::min(tiles.size(), MAX_TILES_PER_SYMBOL));
        chosen.insert(chosen.end(), tiles.begin(), tiles.end());
    }
    return chosen;
}

/// Turns one tile of each symbol with an odd number of tiles into a bomb: it would be left without a match.
void placeBombsOnOddTiles(const TileGrid& grid)
{
    Tiles tiles = grid.getAllTilesByArray();
    std::erase_if(tiles, [](const ITile* tile) { return tile->isGolden() || tile->isSingleTapTile(); });
    while (!tiles.empty()) {
        Tiles group = BoardUtils::getAllPairFor(*tiles.front(), tiles);
        ArrayUtil::removeMultiValuesFromArray(tiles, group);
        if (group.size() % 2 == 1)
            (*std::ranges::min_element(group, {}, &ITile::hasGem))->setHelper(ITile::INCIDENTAL_BOMB);
    }
}

} // namespace

void IncidentalHelpers::placeHelpers(const TileGrid& grid, int bombs, int hints)
{
    Tiles tiles = chooseHelperTiles(grid, static_cast<size_t>(bombs + hints));
    for (int i = 0; i < bombs + hints && !tiles.empty(); ++i, tiles.pop_back())
        tiles.back()->setHelper(i < bombs ? ITile::INCIDENTAL_BOMB : ITile::INCIDENTAL_HINT);
    placeBombsOnOddTiles(grid);
}
