/*
 * Builds a board from a level's layout and deals its symbols. The board owns the tiles, while the
 * grid only refers to them by place. A new deal resets the tiles and gives symbols again; a
 * reshuffle leaves the symbols and moves the tiles.
 */
#include "systems/board/PlainBoard.h"

#include "systems/board/DuplicateController.h"
#include "systems/board/TileDealer.h"
#include "utils/ArrayUtil.h"

namespace {

LevelVO::Symbols symbolsBeside(const std::vector<TilePlace>& golden, LevelVO::Symbols symbols)
{
    return golden.empty() ? symbols : DuplicateController::convert_duplicate_value_to_gold(symbols);
}

} // namespace

// Members are initialised in the order of their declaration, so _symbols has to be declared before
// _golden: symbolsBeside() must read the golden places before they are moved away.
PlainBoard::PlainBoard(const LevelVO& level, LevelVO::Symbols symbols, std::vector<TilePlace> golden)
    : _level(level), _symbols(symbolsBeside(golden, std::move(symbols))), _golden(std::move(golden))
{
    for (const LevelVO::Layer& layer : level.layout)
        for (const TilePlace& place : layer)
            _grid.addTile(*_tiles.emplace_back(std::make_unique<ITile>(place)));
    predictTilesAgain();
}

void PlainBoard::reshuffleTiles()
{
    TileGrid::Tiles tiles = _grid.getAllTilesByArray();
    // Golden tiles stay on the grid, and their places are not in the draw.
    std::erase_if(tiles, [](const ITile* tile) { return tile->isGolden(); });
    std::vector<TilePlace> places;
    for (ITile* tile : tiles) {
        places.push_back(tile->place);
        _grid.removeTile(*tile);
    }
    places = ArrayUtil::shuffle(std::move(places));
    // Starts only when all these tiles are off the grid, since a new place may have been another
    // tile's until now.
    for (size_t i = 0; i < tiles.size(); ++i) {
        tiles[i]->place = places[i];
        _grid.addTile(*tiles[i]);
    }
}

void PlainBoard::predictTilesAgain()
{
    for (const auto& tile : _tiles)
        tile->reset();
    TileDealer dealer(_level.excludedTiles);
    // Fixed pairs and gold are set before setTiles() deals the symbols. A golden place without a
    // tile is passed over.
    dealer.prepareFixedPairs(_grid, _level.pairs);
    for (const auto& [layer, posX, posY] : _golden)
        if (ITile* tile = _grid.getTile(layer, posY, posX))
            tile->setTask(ITile::Task::GOLD);
    dealer.setTiles(_grid, _symbols);
}
