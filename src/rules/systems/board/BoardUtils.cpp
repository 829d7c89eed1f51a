/*
 * Runs the logic of one board on top of a `TileGrid`. `fillBoard` deals symbols and tasks,
 * `initComplete` fixes the tile count once the deal stands, and the searches then thin out their
 * own copies of tile lists, which leaves the grid as it is. Tiles change their place only through
 * the grid, by `moveTiles` or `moveTile`. What has to outlast a tile, such as undo steps and
 * `way`, is stored as positions and copied values.
 */
#include "systems/board/BoardUtils.h"

#include "systems/board/DuplicateController.h"
#include "systems/board/IncidentalHelpers.h"
#include "systems/board/TileDealer.h"
#include "utils/ArrayUtil.h"

#include <algorithm>

namespace {

using Tiles = TileGrid::Tiles;

bool isOneOfKinds(int kinds, const ITile& tile)
{
    return (kinds & BoardUtils::GOLD && tile.isGolden()) || (kinds & BoardUtils::GEMS && tile.hasGem()) ||
           (kinds & BoardUtils::TIME && tile.extraTime()) || (kinds & BoardUtils::HELPERS && tile.isHelper());
}

auto matches(const ITile& tile)
{
    return [&tile](const ITile* other) { return tile.matches(*other); };
}

ITile* takeLastTile(Tiles& tiles)
{
    ITile* last = tiles.back();
    tiles.pop_back();
    return last;
}

std::vector<TilePlace> placesOf(const Tiles& tiles)
{
    std::vector<TilePlace> places;
    for (const ITile* tile : tiles)
        places.push_back(tile->place);
    return places;
}

} // namespace

BoardUtils::BoardUtils(const LevelVO& level, LevelVO::Symbols symbols, EventSender& dispatcher)
    : _level(level), _symbols(std::move(symbols)), _tasks(_level, _grid, dispatcher)
{
}

void BoardUtils::setWinningMoves(const PredictPairSystem::MatchSequence& pairs)
{
    way.clear();
    // A null partner stands for a tile that goes alone, so its entry gets a single place.
    for (const auto& [tile, partner] : pairs)
        way.push_back(placesOf(partner ? Tiles{tile, partner} : Tiles{tile}));
}

Tiles BoardUtils::findNextWinningMatch()
{
    // The match that is returned stays at the front of `way`. It is dropped by a later call, once
    // the grid finds no tiles at its places.
    while (!way.empty()) {
        if (Tiles tiles = _grid.getTiles(way.front()); !tiles.empty())
            return tiles;
        way.erase(way.begin());
    }
    return {};
}

void BoardUtils::fillBoard()
{
    TileDealer dealer(_level.excludedTiles);
    dealer.prepareFixedPairs(_grid, _level.pairs);
    _tasks.finishInit(TaskVO::COLLECT_GOLDEN_TASK);
    _tasks.finishInit(TaskVO::COLLECT_TILES_TASK);
    // A copy, because the golden conversion changes the list and `predictTilesAgain` has to deal
    // from the original one again. For a golden task the copy covers two tiles fewer, which
    // `convert_duplicate_value_to_gold` takes off.
    LevelVO::Symbols symbols = _symbols;
    if (_tasks.hasGoldenTask())
        DuplicateController::convert_duplicate_value_to_gold(symbols);
    dealer.setTiles(_grid, symbols);
    _tasks.finishInit(TaskVO::COLLECT_GEMS_TASK);
}

void BoardUtils::predictTilesAgain()
{
    // `fillBoard` gives symbols only to tiles without one, so the old deal has to be wiped first.
    for (ITile* tile : _grid.getAllTilesByArray())
        tile->reset();
    fillBoard();
}

void BoardUtils::reshuffleTiles()
{
    Tiles marked, others;
    for (ITile* tile : _grid.getAllTilesByArray())
        (tile->task() == ITile::Task::NONE ? others : marked).push_back(tile);
    std::vector<TilePlace> markedPlaces = placesOf(marked);
    // Reversing the list makes two marked tiles swap places. With three, the outer two swap and
    // the middle one stays.
    std::ranges::reverse(markedPlaces);
    moveTiles(marked, markedPlaces);
    moveTiles(others, ArrayUtil::shuffle(placesOf(others)));
}

void BoardUtils::moveTiles(const Tiles& tiles, const std::vector<TilePlace>& places)
{
    // All tiles leave the grid before the first one returns; otherwise a tile could be put on a
    // place that another still holds. `places` needs at least one entry per tile.
    for (ITile* tile : tiles)
        _grid.removeTile(*tile);
    for (size_t i = 0; i < tiles.size(); ++i) {
        tiles[i]->place = places[i];
        _grid.addTile(*tiles[i]);
    }
}

void BoardUtils::initComplete()
{
    _tasks.restoreTasks(true);
    // Percentages and `tilesLeft` are measured against this count, so it has to be taken before
    // the first match and together with the reset of `removedTiles`.
    _initialTileCount = _grid.countTiles();
    removedTiles = 0;
    IncidentalHelpers::placeHelpers(_grid, _level.incidentalBombs, _level.incidentalHints);
}

void BoardUtils::saveUndo(const Tiles& tiles, int score)
{
    UndoStep step{{}, score};
    // Place, symbol and task are copied, so the step stays valid after the tiles are gone. It must
    // be saved while the tiles still have their old state.
    for (const ITile* tile : tiles)
        step.tiles.push_back({tile->place, tile->symbol(), tile->task()});
    undoTiles.push_back(std::move(step));
}

void BoardUtils::clearUndo()
{
    undoTiles.clear();
    // `way` refers to matches by position, so its entries mean nothing once other tiles lie there.
    way.clear();
}

void BoardUtils::dividePileIntoStacks()
{
    constexpr int LEFTMOST_STACK_COLUMN = 4, TILE_COLUMNS = 2, LAST_TILE_COLUMN = BoardConfig::COLUMNS - TILE_COLUMNS;
    Tiles tiles = _grid.getAllTilesByArray();
    if (tiles.empty())
        return;
    const auto [_, posX, posY] = tiles.back()->place; // the tile in the highest layer
    // Rounds up so that no stack exceeds `MAX_LAYERS`, with at least two stacks. 31 tiles give (31
    // + 14) / 15 = 3 stacks.
    const size_t stacks = std::max<size_t>(2, (tiles.size() + BoardConfig::MAX_LAYERS - 1) / BoardConfig::MAX_LAYERS);
    // Starts one tile to the left of the pile, but not left of column 4. Stacks then continue
    // towards the farther side of the board, and a row that reaches the edge goes on in the next
    // one, again towards the side with more room.
    const int first = std::max(LEFTMOST_STACK_COLUMN, posX - TILE_COLUMNS);
    const int across = posX < BoardConfig::BOARD_WIDTH ? TILE_COLUMNS : -TILE_COLUMNS,
              down = posY < BoardConfig::BOARD_HEIGHT ? TILE_COLUMNS : -TILE_COLUMNS;

    std::vector<TilePlace> places;
    TilePlace place{0, first, posY};
    for (size_t stack = 0; stack < stacks; ++stack) {
        // The heights add up to the number of tiles, as `moveTiles` requires: 31 tiles in 3 stacks
        // give 33 / 3 = 11, 32 / 3 = 10 and 31 / 3 = 10.
        const size_t height = (tiles.size() + stacks - 1 - stack) / stacks; // the first stacks may be one tile higher
        for (place.layer = 0; place.layer < static_cast<int>(height); ++place.layer)
            places.push_back(place);
        place.posX += across;
        if (place.posX < 0 || place.posX > LAST_TILE_COLUMN)
            place = {0, first, place.posY + down};
    }
    moveTiles(tiles, places);
}

void BoardUtils::makeDropTopTiles()
{
    // The list begins with the lowest layer, so whatever lies below a tile has already dropped
    // when its turn comes. Each tile sinks one layer at a time and stops at the first support.
    for (ITile* tile : _grid.getAllTilesByArray())
        while (tile->place.layer > 0 && _grid.below(*tile).empty())
            _grid.moveTile(*tile, {tile->place.layer - 1, tile->place.posX, tile->place.posY});
}

Tiles BoardUtils::getAvailableTiles(int without) const
{
    Tiles tiles = _grid.getSelectableTiles();
    std::erase_if(tiles, [without](const ITile* tile) { return isOneOfKinds(without, *tile); });
    return tiles;
}

Tiles BoardUtils::getSelectableTilesFor(Tiles tiles) const
{
    std::erase_if(tiles, [this](const ITile* tile) { return !_grid.isSelectableTile(*tile); });
    return tiles;
}

Tiles BoardUtils::getTilesBySpecialType(std::string_view type) const
{
    Tiles tiles = _grid.getSelectableTiles();
    std::erase_if(tiles, [type](const ITile* tile) { return !tile->symbol().starts_with(type); });
    return tiles;
}

Tiles BoardUtils::getAllVisibleTilesByArray() const
{
    Tiles tiles = _grid.getAllTilesByArray();
    std::erase_if(tiles, [this](const ITile* tile) { return _grid.isFullCovered(*tile); });
    return tiles;
}

Tiles BoardUtils::getLeftRightTopTiles(const ITile& tile) const
{
    Tiles tiles = ArrayUtil::unite(_grid.rightOf(tile), _grid.leftOf(tile));
    std::erase_if(tiles, [this](const ITile* beside) { return !_grid.above(*beside).empty(); });
    return tiles;
}

bool BoardUtils::areAllTilesAvailable() const
{
    const Tiles tiles = _grid.getAllTilesByArray();
    // The list is ordered by layer, so equal layers at both ends mean that all tiles share one. An
    // empty board gives false.
    return !tiles.empty() && tiles.front()->place.layer == tiles.back()->place.layer &&
           _grid.getSelectableTiles().size() == tiles.size();
}

BoardUtils::Tiles BoardUtils::getTilesRemovableByBomb() const
{
    Tiles tiles = getAllVisibleTilesByArray();
    std::erase_if(tiles, [](const ITile* tile) { return !canBombRemove(*tile); });
    return tiles;
}

bool BoardUtils::hasNextMatch() const
{
    const Tiles free = _grid.getSelectableTiles();
    // `getAllPairsBy` skips boosters, so tiles that go with a single tap need their own check.
    return std::ranges::any_of(free, &ITile::isSingleTapTile) || !getAllPairsBy(free).empty();
}

std::vector<BoardUtils::Pair> BoardUtils::getAllPairsBy(Tiles tiles, int without)
{
    std::vector<Pair> pairs;
    while (!tiles.empty()) {
        ITile* tile = takeLastTile(tiles);
        if (isOneOfKinds(without | HELPERS, *tile))
            continue;
        // `tile` has already left the list, so it can't be paired with itself. The search runs
        // backwards and takes the nearest match: three equal tiles give one pair, and the third
        // finds no partner.
        const auto other = std::find_if(tiles.rbegin(), tiles.rend(), matches(*tile));
        if (other == tiles.rend())
            continue;
        pairs.push_back({tile, *other});
        // The base of a reverse iterator points one element further, hence the `next` to erase the
        // partner itself.
        tiles.erase(std::next(other).base());
    }
    return pairs;
}

std::vector<Tiles> BoardUtils::getAllMatchedFor(Tiles tiles, int without)
{
    std::vector<Tiles> groups;
    while (!tiles.empty()) {
        const ITile* tile = tiles.back();
        if (isOneOfKinds(without, *tile)) {
            tiles.pop_back();
            continue;
        }
        // Unlike in `getAllPairsBy`, `tile` is still in the list here and so becomes part of its
        // group. The erase below removes it too, because a tile matches itself; without that the
        // loop would not end. Boosters are skipped only if `without` says so.
        Tiles group = getAllPairFor(*tile, tiles, without);
        std::erase_if(tiles, matches(*tile));
        if (group.size() >= 2)
            groups.push_back(std::move(group));
    }
    return groups;
}

Tiles BoardUtils::findHintTiles(const std::optional<std::string>& otherThan) const
{
    const Tiles free = _grid.getSelectableTiles();
    const auto groups = ArrayUtil::shuffle(getAllMatchedFor(free));
    if (groups.empty()) {
        const auto alone = std::ranges::find_if(free, &ITile::isSingleTapTile);
        return alone == free.end() ? Tiles() : Tiles{*alone};
    }
    // The group with the lowest number wins, and the shuffle decides between equal ones. A golden
    // pair (1) is therefore still preferred to repeating the last hint (2), and single-tap tiles
    // (3) come last.
    const auto isUnwanted = [&otherThan](const Tiles& group) {
        const ITile& tile = *group.front();
        return tile.isSingleTapTile()                                           ? 3
               : otherThan && TileSymbols::checkPair(*otherThan, tile.symbol()) ? 2
               : tile.isGolden()                                                ? 1
                                                                                : 0;
    };
    return *std::ranges::min_element(groups, {}, isUnwanted);
}

Tiles BoardUtils::getAllPairFor(const ITile& tile, Tiles tiles, int without)
{
    std::erase_if(tiles, [&](const ITile* other) { return !matches(tile)(other) || isOneOfKinds(without, *other); });
    return tiles;
}
