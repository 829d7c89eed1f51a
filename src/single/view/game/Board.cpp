#include "view/game/Board.h"

#include "controller/Context.h"
#include "events/BoardEvent.h"
#include "events/GameEvent.h"
#include "events/TutorialEvent.h"
#include "managers/AssetsManager.h"
#include "managers/SoundsManager.h"
#include "model/GameModel.h"
#include "model/UserModel.h"
#include "systems/board/BoardConfig.h"
#include "systems/difficulty/PredictionLevelSystem.h"
#include "tween/Tweens.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/MathUtil.h"

#include <algorithm>
#include <optional>
#include <tuple>

Board::Board(const LevelVO& level, EventSender& bus)
    : _bus(bus), _boardUtils(level, GameModel::current().getDuplicate(level))
{
    for (const LevelVO::Layer& places : level.layout)
        for (const TilePlace& place : places)
            addTile(place).setVisible(isPoi());
    _boardUtils.tasks().init(GameModel::current().tasks);
    PredictionLevelSystem::startPrediction(_boardUtils);
    resetTiles();
    updateSelectableTiles();
    listen(_bus, GameEvent::GAME_STARTED, &Board::onGameStarted);
    listen(_bus, TutorialEvent::CLOSE_TUTORIAL, &Board::clearTutorialMarks);
}

/// What is still in the air goes with the board.
void Board::dispose()
{
    Container::dispose();
    if (_sky)
        _sky->dispose();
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
    _boardUtils.grid().addTile(*tile);
    _tiles.push_back(tile);
    layer(place.layer).addTile(tile);
    return *tile;
}

void Board::destroyPair(const std::vector<Tile*>& tiles)
{
    if (!_sky)
        _sky = parent()->addChild(make<Container>());
    std::erase_if(_removedTiles, [](const Weak<Tile>& removed) { return !removed; });
    for (Tile* tile : tiles) {
        if (tile->removed())
            continue;
        const TileGrid::Tiles around = _boardUtils.grid().getAllSurroundTiles(*tile);
        _boardUtils.grid().removeTile(*tile);
        _sky->adopt(*tile);
        std::erase(_tiles, tile);
        tile->deactivate();
        _removedTiles.push_back(tile);
        updateSelectableTiles(around);
    }
}

bool Board::hasRemovedTiles() const
{
    return std::ranges::any_of(_removedTiles, [](const Weak<Tile>& removed) { return static_cast<bool>(removed); });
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
        tile->updateDisplay();
        layer(tile->place.layer).addTile(tile);
        tile->moveToPos();
    }
}

double Board::flyTiles(bool areLeaving)
{
    constexpr double DURATION = 0.6, GROUP_DELAY = 0.014, OUTSIDE = 400;
    const double turn = (areLeaving ? -1 : 1) * MathUtil::TWO_PI / 40; // from one tile's way to the next one's
    const Rect stage = AlignUtil::stageRect();
    const double radius = std::max(stage.width, stage.height) + OUTSIDE;
    const auto groupSize = static_cast<size_t>(*RESHUFFLE_TILES_PER_FRAME);

    SoundsManager::current().playSound(areLeaving ? "reshuffleStart" : "reshuffle");
    double lastDelay = 0;
    for (size_t i = 0; i < _tiles.size(); ++i) {
        Tile& tile = *_tiles[i];
        Tweens::current().stop(tile);                                 // an earlier flight
        const size_t before = areLeaving ? _tiles.size() - 1 - i : i; // the lowest come first, and go last
        const double delay = GROUP_DELAY * static_cast<double>(before / groupSize);
        const double angle = turn * static_cast<double>(i);
        const Point outside =
            tile.parent()->fromGlobal(stage.center() + Point{std::cos(angle), std::sin(angle)} * radius);
        if (areLeaving)
            tween(tile, DURATION, {.x = outside.x, .y = outside.y}, Ease::cubicIn).after(delay);
        else {
            tile.setPosition(outside);
            tile.moveToPos(DURATION, Ease::cubicOut).after(delay).atStart([&tile] { tile.setVisible(true); });
        }
        lastDelay = std::max(lastDelay, delay);
    }
    return lastDelay;
}

void Board::onGameStarted()
{
    unlisten(_bus, GameEvent::GAME_STARTED, &Board::onGameStarted);
    if (isPoi())
        return tellReady();
    const int number = _boardUtils.levelVO().number;
    const double base = number == 1 || number == 22 ? 0.3 : 0.1;
    later(base + 0.3 + std::max(base, flyTiles()), &Board::startBoard);
}

void Board::startBoard()
{
    _bus.send(BoardEvent::BOARD_START);
    tellReady();
}

/// Tutorials may wait for a level, or for any that the player has won before.
void Board::tellReady()
{
    const auto tell = [this](const Value& value) {
        _bus.send(TutorialEvent::TRIGGER_TUTORIAL, {.trigger = "gameReady", .triggerValue = value});
    };
    const int number = isPoi() ? UserModel::current().currentLevel : _boardUtils.levelVO().number;
    if (!isPoi())
        tell(UserModel::current().isLevelFinished(number) ? Value("passed") : Value(number));
    tell(number);
}

void Board::updateSelectableTiles(const TileGrid::Tiles& tiles)
{
    const bool isBlanking = static_cast<bool>(Context::config()["MAKE_TILES_BLANKED"]);
    for (ITile* one : tiles) {
        auto& tile = static_cast<Tile&>(*one);
        tile.setSelectable(_boardUtils.grid().isSelectableTile(tile));
        tile.hideSymbol(isBlanking && _boardUtils.grid().isFullCovered(tile));
    }
}

std::vector<Tile*> Board::doBombClick(Tile& tapped)
{
    if (tapped.isGolden() || tapped.isHelper())
        return {};
    std::vector<Tile*> bombs;
    for (ITile* tile : _boardUtils.getBombTiles(tapped))
        bombs.push_back(static_cast<Tile*>(tile));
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
