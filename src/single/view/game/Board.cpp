#include "view/game/Board.h"

#include "controller/Context.h"
#include "display/Stage.h"
#include "events/TutorialEvent.h"
#include "managers/AssetsManager.h"
#include "systems/board/BoardConfig.h"
#include "systems/board/TileSymbols.h"
#include "utils/DisplayUtil.h"

#include <algorithm>
#include <optional>
#include <tuple>

Board::Board(const LevelVO& level, EventSender& bus)
{
    for (const LevelVO::Layer& places : level.layout)
        for (const TilePlace& place : places)
            addTile(place);
    resetTiles();
    listen(bus, TutorialEvent::CLOSE_TUTORIAL, &Board::clearTutorialMarks);
}

TileLayer& Board::layer(int number)
{
    while (static_cast<int>(_layers.size()) <= number)
        _layers.push_back(addChild(make<TileLayer>(static_cast<int>(_layers.size()))));
    return *_layers[static_cast<size_t>(number)];
}

Tile& Board::addTile(const TilePlace& place)
{
    const Ref<Tile> tile = make<Tile>(place);
    _grid.addTile(*tile);
    _tiles.push_back(tile);
    layer(place.layer).addTile(tile);
    return *tile;
}

void Board::liftTile(Tile& tile, Container& holder)
{
    const Ref<Tile> kept = &tile;
    _grid.removeTile(tile);
    std::erase(_tiles, kept);
    holder.adopt(tile);
    tile.deactivate();
}

/// From the upper left corner to the lower right one, diagonal by diagonal. So a tile always comes after its neighbours
/// to the left and above, also after those that are half a step off.
void Board::resetTiles()
{
    std::ranges::sort(_tiles, {}, [](const Ref<Tile>& tile) {
        const auto& [layer, posX, posY] = tile->place;
        return std::tuple(layer, posX + posY, posY);
    });
    for (const Ref<Tile>& tile : _tiles) {
        layer(tile->place.layer).addTile(tile);
        tile->moveToPos();
    }
}

void Board::showDeal(const TileGrid& dealt)
{
    for (const Ref<Tile>& tile : _tiles) {
        const auto& [layer, posX, posY] = tile->place;
        const ITile* source = dealt.getTile(layer, posY, posX);
        if (!source)
            continue;
        tile->setTask(source->task());
        tile->setSymbol(source->symbol());
        tile->pair = source->pair;
        tile->hasPair = source->hasPair;
    }
    updateSelectableTiles();
}

void Board::updateSelectableTiles(const TileGrid::Tiles& tiles)
{
    const bool isBlanking = static_cast<bool>(Context::config()["MAKE_TILES_BLANKED"]);
    for (ITile* one : tiles) {
        auto& tile = static_cast<Tile&>(*one);
        tile.setSelectable(_grid.isSelectableTile(tile));
        tile.hideSymbol(isBlanking && _grid.isFullCovered(tile));
    }
}

std::vector<Tile*> Board::doBombClick(Tile& tapped)
{
    std::vector<Tile*> bombs;
    if (tapped.isGolden() || tapped.isHelper())
        return bombs;
    const std::string symbol = tapped.symbol();
    for (const Ref<Tile>& tile : _tiles)
        if (!tile->isGolden() && TileSymbols::checkPair(symbol, tile->symbol()))
            bombs.push_back(tile.get());
    for (Tile* tile : bombs)
        tile->setHelper(Tile::INCIDENTAL_BOMB);

    const Ref<Clip> spark = addChild(AssetsManager::current().createClip("AddBomb", "GameAll"));
    spark->setPosition(tapped.parent()->matrixTo(this) * tapped.center());
    spark->setTouchable(false);
    spark->setLooping(false);
    DisplayUtil::playAndDispose(*spark);
    return bombs;
}

void Board::clearTutorialMarks()
{
    for (const Ref<Tile>& tile : _tiles)
        tile->clearTutorialMarks();
}

Rect Board::tilesArea() const
{
    std::optional<Rect> all;
    for (const Ref<Tile>& tile : _tiles) {
        const Point place = _layers[static_cast<size_t>(tile->place.layer)]->position() + tile->crd();
        const Rect one{place.x, place.y, BoardConfig::TILE_WIDTH, BoardConfig::TILE_HEIGHT};
        all = all ? unite(*all, one) : one;
    }
    return all.value_or(Rect());
}

void Board::fitInto(const Rect& space, double seconds)
{
    const Rect area = tilesArea();
    if (area.isEmpty())
        return;
    const double scale = std::min({space.width / area.width, space.height / area.height, MAX_SCALE});
    const Point place = space.center() - area.center() * scale;
    _zoom.stop();
    _zoom = tween(*this, seconds, {.x = place.x, .y = place.y, .scale = scale});
}
