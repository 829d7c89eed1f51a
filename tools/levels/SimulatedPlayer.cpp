#include "SimulatedPlayer.h"

#include "systems/board/TileSymbols.h"
#include "utils/ArrayUtil.h"

#include <algorithm>

namespace {

using Tiles = TileGrid::Tiles;

std::vector<BoardUtils::Pair> findPairs(const TileGrid& grid)
{
    std::vector<BoardUtils::Pair> pairs;
    for (const Tiles& group : BoardUtils::getAllMatchedFor(grid.getSelectableTiles()))
        for (size_t i = 0; i < group.size(); ++i)
            for (size_t j = 0; j < i; ++j)
                pairs.push_back({group[i], group[j]});
    return pairs;
}

/// Returns the same number for all symbols that match each other. A number is faster to compare than the symbol's text,
/// and millions are compared.
int matchingSymbolsKey(const ITile* tile)
{
    const std::string& symbol = tile->symbol();
    const bool isGroup = !TileSymbols::isSpecialType(symbol).empty();
    return symbol.empty() ? 0 : isGroup || symbol.size() == 1 ? symbol[0] : 256 * symbol[0] + symbol[1];
}

/// Returns how many different symbols have at least one pair among the tiles.
ptrdiff_t countMatchingSymbols(const Tiles& tiles)
{
    std::vector<int> kinds(tiles.size());
    std::ranges::transform(tiles, kinds.begin(), matchingSymbolsKey);
    std::ranges::sort(kinds);
    ptrdiff_t choices = 0;
    for (size_t i = 1; i < kinds.size(); ++i)
        choices += kinds[i] == kinds[i - 1] && (i == 1 || kinds[i] != kinds[i - 2]);
    return choices;
}

/// Returns all tiles of the row on one side of a tile.
template <class Side>
Tiles rowBeside(const ITile& tile, Side side)
{
    Tiles row;
    for (Tiles next = side(tile); !next.empty(); next = side(*next.front()))
        row = ArrayUtil::unite(row, next);
    return row;
}

/// Returns the tiles that have to be removed before visible golden tiles are free: those above them, and the shorter
/// row beside them.
Tiles tilesBlockingGold(const TileGrid& grid)
{
    Tiles way;
    for (const ITile* tile : grid.getAllTilesByArray()) {
        if (!tile->isGolden() || grid.isSelectableTile(*tile) || grid.isFullCovered(*tile))
            continue;
        const Tiles left = rowBeside(*tile, [&grid](const ITile& each) { return grid.leftOf(each); });
        const Tiles right = rowBeside(*tile, [&grid](const ITile& each) { return grid.rightOf(each); });
        way = ArrayUtil::unite(way, grid.getStackOfAllTiles(*tile));
        way = ArrayUtil::unite(way, left.size() < right.size() ? left : right);
    }
    return way;
}

bool hasGems(const TileGrid& grid)
{
    return std::ranges::any_of(grid.getAllTilesByArray(), &ITile::hasGem);
}

} // namespace

std::optional<int> SimulatedPlayer::play(const BoardUtils& board) const
{
    TileGrid grid = board.grid();
    const bool collectsGems = hasGems(grid);
    int taken = 0;
    while (grid.countTiles() > 0) {
        const auto best = findNextPair(grid);
        if (!best)
            return {};
        ++taken;
        for (ITile* tile : *best)
            grid.removeTile(*tile);
        if ((*best)[0]->isGolden() || (collectsGems && !hasGems(grid)))
            break;
    }
    return taken;
}

std::optional<BoardUtils::Pair> SimulatedPlayer::findNextPair(TileGrid& grid) const
{
    auto pairs = ArrayUtil::shuffle(findPairs(grid));
    if (pairs.empty())
        return {};
    const auto golden = std::ranges::find_if(pairs, [](const auto& pair) { return pair[0]->isGolden(); });
    if (golden != pairs.end())
        return *golden;
    const auto leadsToGold = [way = tilesBlockingGold(grid)](const BoardUtils::Pair& pair) {
        return std::ranges::find_first_of(way, pair) != way.end();
    };
    if (const auto others = std::ranges::partition(pairs, leadsToGold); others.begin() != pairs.begin())
        pairs.erase(others.begin(), pairs.end());
    pairs.resize(std::min(pairs.size(), maxNoticedPairs));
    return chooseBestPair(pairs, grid);
}

BoardUtils::Pair SimulatedPlayer::chooseBestPair(const std::vector<BoardUtils::Pair>& pairs, TileGrid& grid) const
{
    std::pair<double, BoardUtils::Pair> best{-1000, pairs[0]};
    for (size_t i = 0; pairs.size() > 1 && i < pairs.size(); ++i)
        best = std::max(best, {ratePair(pairs[i], grid), pairs[i]}, [](auto& a, auto& b) { return a.first < b.first; });
    return best.second;
}

/// Rates a pair: higher tiles are better, and those that free others.
double SimulatedPlayer::ratePair(const BoardUtils::Pair& pair, TileGrid& grid) const
{
    constexpr double FREED_TILE_WEIGHT = 2, MATCH_WEIGHT = 1.5, LAST_PAIR_BONUS = 6, SINGLE_TILE_PENALTY = -1;
    Tiles around;
    for (const ITile* tile : pair)
        around = ArrayUtil::unite(around, grid.getAllSurroundTiles(*tile));
    ArrayUtil::removeMultiValuesFromArray(around, {pair[0], pair[1]});
    const auto isFree = [&grid](const ITile* tile) { return grid.isSelectableTile(*tile); };
    const auto freeBefore = std::ranges::count_if(around, isFree);
    const auto isSame = [kind = matchingSymbolsKey(pair[0])](const ITile* tile) {
        return matchingSymbolsKey(tile) == kind;
    };
    const bool leavesOne = looksAhead && std::ranges::count_if(grid.getSelectableTiles(), isSame) == 3;

    for (ITile* tile : pair)
        grid.removeTile(*tile);
    double worth = pair[0]->place.layer + pair[1]->place.layer;
    worth += FREED_TILE_WEIGHT * static_cast<double>(std::ranges::count_if(around, isFree) - freeBefore);
    if (looksAhead) {
        const auto isSeen = [&](const ITile* tile) { return isSame(tile) && !grid.isFullCovered(*tile); };
        worth += MATCH_WEIGHT * static_cast<double>(countMatchingSymbols(grid.getSelectableTiles()));
        worth += std::ranges::none_of(grid.getAllTilesByArray(), isSeen) ? LAST_PAIR_BONUS
                 : leavesOne                                             ? SINGLE_TILE_PENALTY
                                                                         : 0;
    }
    for (ITile* tile : pair)
        grid.addTile(*tile);
    return worth;
}
