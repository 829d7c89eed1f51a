/*
 * Gives the tiles of a board their symbols, drawing from a set that shrinks as symbols are used.
 * Fixed tiles must come first: `setTiles` only fills tiles with neither symbol nor task, and
 * `createPair` has by then withdrawn the fixed symbols.
 */
#include "systems/board/TileDealer.h"

#include "systems/board/TileSymbols.h"
#include "utils/ArrayUtil.h"
#include "utils/MathUtil.h"

#include <algorithm>

namespace {

auto matches(const std::string& symbol)
{
    return [&symbol](const std::string& other) { return TileSymbols::checkPair(symbol, other); };
}

} // namespace

TileDealer::TileDealer(const std::vector<std::string>& excludedTiles)
{
    // A symbol is left out if it matches an excluded one, so a group that matches as a whole goes
    // with any of its members.
    for (const std::string symbol : BoardConfig::TILE_SET_FULL)
        if (std::ranges::none_of(excludedTiles, matches(symbol)))
            _tileSet.push_back(symbol);
    _tileSet = ArrayUtil::shuffle(std::move(_tileSet));
}

void TileDealer::prepareFixedPairs(const TileGrid& grid, const std::vector<FixedTiles>& pairs)
{
    for (const FixedTiles& fixed : pairs)
        createPair(grid.getTiles(fixed.places), fixed.symbol.empty() ? getNextSymbol() : fixed.symbol, true);
}

void TileDealer::setTiles(const TileGrid& grid, const LevelVO::Symbols& duplicate)
{
    TileGrid::Tiles blank = grid.getAllTilesByArray();
    std::erase_if(blank,
                  [](const ITile* tile) { return !tile->symbol().empty() || tile->task() != ITile::Task::NONE; });
    blank = ArrayUtil::shuffle(std::move(blank));

    const auto deal = [&](size_t count) {
        const auto from = blank.end() - static_cast<ptrdiff_t>(std::min(count, blank.size()));
        createPair({from, blank.end()}, getNextSymbol());
        blank.erase(from, blank.end());
    };
    // The largest groups come first: [2, 30, 4] deals 4 symbols to 6 tiles each, then 30 to 4 and
    // 2 to 2. If tiles run short, the small groups suffer.
    for (size_t i = duplicate.size(); i-- > 0;)
        for (int symbols = duplicate[i]; symbols > 0 && !blank.empty(); --symbols)
            deal(2 * (i + 1));
    // Tiles beyond the list are dealt in pairs; a single one stays blank.
    while (blank.size() >= 2)
        deal(2);
}

std::string TileDealer::getNextSymbol() const
{
    return ArrayUtil::getRandomElement(_tileSet).value_or("");
}

// `symbol` must not refer to an element of `_tileSet`, which changes while `symbol` is still in
// use.
void TileDealer::createPair(const TileGrid::Tiles& tiles, const std::string& symbol, bool isFixed)
{
    for (ITile* tile : tiles) {
        tile->hasPair = isFixed;
        tile->setSymbol(checkSymbol(symbol));
    }
    std::erase_if(_tileSet, matches(symbol));
}

/// Gives tiles that match as a group (seasons, plants) different symbols of that group, as long as there are unused
/// ones.
std::string TileDealer::checkSymbol(const std::string& symbol)
{
    const auto group = TileSymbols::isSpecialType(symbol);
    if (group.empty())
        return symbol;
    // The first tile gets the symbol itself if it is unused, later ones other unused members, and
    // then random members, which may repeat.
    if (ArrayUtil::removeValueFromArray(_tileSet, symbol))
        return symbol;
    const auto member = std::ranges::find_if(_tileSet, matches(symbol));
    if (member == _tileSet.end())
        return std::string(group) + std::to_string(MathUtil::randomInt(1, 4));
    const std::string other = *member;
    _tileSet.erase(member);
    return other;
}
