/*
 * Takes tiles off the board and animates them until they are destroyed, and flies undone tiles
 * back to their places. A normal match waits briefly, flies to the task counter or off the top of
 * the stage, and then updates the tasks; golden tiles meet in the middle instead, and leftover
 * tiles rise and fade one after another. Weak references to the removed tiles are the shared
 * state: as long as one of them is alive the board does not count as stable, and the end of the
 * last one reports it to the game model.
 */
#include "view/game/TileFlights.h"

#include "events/BoardEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/SoundsManager.h"
#include "model/GameModel.h"
#include "services/FunnelController.h"
#include "systems/board/BoardConfig.h"
#include "time/Timer.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/MathUtil.h"
#include "view/game/Board.h"
#include "view/game/elements/CometTail.h"

#include <algorithm>

namespace {

constexpr int LAST_LEVEL_WITH_REPORTED_END_ANIMATIONS = 3; // the animations at the end of these levels are reported
constexpr double TILE_SCALE_AT_TASK_COUNTER = 0.7; // tiles shrink to this scale until they reach the task's counter

bool hasGem(const Ref<Tile>& tile)
{
    return tile->hasGem();
}

TileGrid::Tiles toGridTiles(const TileFlights::Tiles& tiles)
{
    TileGrid::Tiles list;
    for (const Ref<Tile>& tile : tiles)
        list.push_back(tile.get());
    return list;
}

void funnel(const char* step)
{
    const int level = GameModel::current().levelNo();
    if (level <= LAST_LEVEL_WITH_REPORTED_END_ANIMATIONS)
        FunnelController::funnel(LangManager::current().setKeywords(step, level));
}

} // namespace

TileFlights::~TileFlights()
{
    removeCallbacks();
    // A counted tile hangs on the screen's task counter, so disposing of the flight layer alone
    // would leave it behind.
    for (const Weak<Tile>& removed : _removedTiles)
        if (removed)
            removed->dispose();
    if (_flightLayer)
        _flightLayer->dispose();
}

/// The parent of all flying tiles. It lies directly above the board, so that no tile covers the points that appear
/// there.
Container& TileFlights::flightLayer()
{
    Container& game = *_board.parent();
    if (!_flightLayer)
        _flightLayer = game.addChildAt(make<Container>(), game.indexOf(_board).value_or(0) + 1);
    return *_flightLayer;
}

bool TileFlights::hasRemovedTiles() const
{
    // Expired references may stay in the list, as they count as gone.
    return std::ranges::any_of(_removedTiles, [](const Weak<Tile>& removed) { return static_cast<bool>(removed); });
}

void TileFlights::fly(const Tiles& tiles)
{
    // Expired entries are dropped here so that the list does not grow with each match.
    std::erase_if(_removedTiles, [](const Weak<Tile>& removed) { return !removed; });
    for (const Ref<Tile>& tile : tiles) {
        // Recorded before the delayed start below, so that the board already counts as busy during
        // the wait.
        _removedTiles.push_back(tile.get());
        flightLayer().addChildKeepingPosition(*tile);
    }
    // The first tile decides for the whole match, so the list must not be empty.
    if (tiles.front()->isGolden())
        flyGoldenTiles(tiles);
    else
        // the flight is delayed so that the player sees the match first
        timer(150ms, &TileFlights::flyNormalTiles, tiles);
}

void TileFlights::flyNormalTiles(const Tiles& tiles)
{
    const bool isCounted = _board.boardUtils().tasks().isCollectTilesOnly();
    const double duration = isCounted ? 0.8 : 1;
    const Point above = flightLayer().fromGlobal({AlignUtil::STAGE_WIDTH / 2, -BoardConfig::TILE_HEIGHT});
    Container* counter = _board.screen().taskCounter();
    for (const Ref<Tile>& tile : tiles) {
        // Decided for each tile: unless the level only collects tiles, a tile without a gem leaves
        // at the top even if its partner flies to the counter.
        const bool counts = counter && (isCounted || hasGem(tile));
        // The parent must change before the flight starts, because the target is then the
        // counter's own origin and not a point on the flight layer.
        if (counts)
            counter->addChildKeepingPosition(*tile);
        CometTail::current().makeHit(*tile, true);
        tile->playMatchAnimation(duration);
        const double size = counts ? TILE_SCALE_AT_TASK_COUNTER : 1;
        // A tile's face is two cells wide and high, so stepping back by one cell times the final
        // scale puts its centre on the target. At scale 0.7 that is 0.7 of a cell on each axis.
        const Point place =
            (counts ? Point() : above) - Point{BoardConfig::CELL_WIDTH, BoardConfig::CELL_HEIGHT} * size;
        Tween flight =
            AlignUtil::flyPath(*this, *tile, place, {.scale = size, .duration = duration, .ease = Ease::quadIn});
        // The callback takes the whole match, and all flights last equally long, so one flight
        // carries it. On every flight, it would count the tiles once per tile.
        if (tile == tiles.front())
            flight.then(&TileFlights::onDestroy, tiles);
    }
    // A gem on any tile takes precedence over extra time, which is read from the first tile only.
    SoundsManager::current().playSound(std::ranges::any_of(tiles, hasGem) ? "matchGem"
                                       : tiles.front()->extraTime()       ? "matchTime"
                                                                          : "tileFly");
}

/// The two tiles meet in the middle of the screen and release their diamonds.
void TileFlights::flyGoldenTiles(const Tiles& tiles)
{
    constexpr double SCALE = 2, FLIGHT_DURATION = 1, SOUND_DELAY = 0.94;
    constexpr Point TILE_FACE_SIZE{2 * BoardConfig::CELL_WIDTH, 2 * BoardConfig::CELL_HEIGHT};
    funnel(FunnelController::FUNNEL_LEVEL_X_GOLD_MATCH);
    SoundsManager::current().playSound("matchGolden");

    const Point center = AlignUtil::screenCenter();
    const double margin = 2 * BoardConfig::TILE_WIDTH;
    // At scale 2 a face is four cells wide and high. The first tile starts four cells left of the
    // centre and the second at the centre, so their edges touch there; both are raised by two
    // cells, half their height. There are two ends and two waypoints, so a golden match may not
    // have more than two tiles.
    const Point ends[] = {center - Point{SCALE * TILE_FACE_SIZE.x, TILE_FACE_SIZE.y},
                          center - Point{0, TILE_FACE_SIZE.y}};
    const Point waypoints[] = {{margin / 2, center.y}, {AlignUtil::STAGE_WIDTH - margin, center.y}};
    for (size_t i = 0; i < tiles.size(); ++i)
        AlignUtil::flyPath(*this, *tiles[i], flightLayer().fromGlobal(ends[i]),
                           {.scale = SCALE,
                            .duration = FLIGHT_DURATION,
                            .points = {flightLayer().fromGlobal(waypoints[i])},
                            .ease = Ease::cubicIn})
            .then(&TileFlights::playGoldenAnimation, tiles[i]);
    later(SOUND_DELAY, [] { SoundsManager::current().playSound("useHummer"); });
    playFlashAnimation();
}

void TileFlights::playGoldenAnimation(const Ref<Tile>& tile)
{
    tile->playGoldenAnimation(GameModel::current().levelNo());
}

void TileFlights::playFlashAnimation()
{
    constexpr int FLASH_START_FRAME = 7;
    const Ref<Clip> light = AssetsManager::current().createBundleAnimation("SimpleHelperAnimation", "GameBase");
    // Without the animation the tiles still fly, only the flash is left out.
    if (!light)
        return;
    // Index 0 keeps the flash behind the flying tiles.
    flightLayer().addChildAt(light, 0);
    DisplayUtil::fixAnimationPlace(*light);
    light->setTouchable(false);
    light->setLooping(false);
    DisplayUtil::playAndDispose(*light);
    light->playFrom(FLASH_START_FRAME);
}

void TileFlights::animateUndoneTiles(const Tiles& tiles)
{
    constexpr double SOUND_DELAY = 0.35; // the sound waits until the flying tile is visible
    later(SOUND_DELAY, [] { SoundsManager::current().playSound("useUndoHelper"); });
    const auto places = _board.screen().undoButtonTilesBounds();
    for (size_t i = 0; i < tiles.size(); ++i) {
        // There are two places, so a third tile would start from the first one again.
        const Rect& from = places[i % places.size()];
        Tile& tile = *tiles[i];
        flightLayer().addChildKeepingPosition(tile);
        // Position and scale are read after the change of parent and before the tile is moved to
        // the button, since they are the goal of the flight in the layer's coordinates.
        const Point home = tile.position();
        const double size = tile.scaleX();
        tile.setPosition(flightLayer().fromGlobal({from.x, from.y}));
        // A screen without an undo button returns empty areas; the minimum width of 1 keeps the
        // scale above zero.
        tile.setScale(std::max(from.width, 1.0) / BoardConfig::TILE_WIDTH);
        AlignUtil::flyPath(*this, tile, home, {.scale = size, .duration = 0.7, .delay = 0.1});
    }
}

void TileFlights::removeLeftoverTiles(Tiles tiles)
{
    constexpr double TILE_REMOVAL_INTERVAL = 0.09;
    // With no tile to remove, no later callback would report the board as stable, so it is done at
    // once.
    if (tiles.empty())
        return _board.dispatcher().send(BoardEvent::BOARD_STABLE);
    funnel(FunnelController::FUNNEL_LEVEL_X_COLLECT_REMAINING_TILES_ANIM_START);
    // Upper layers go first, then each layer from the smallest posY, and within a row from the
    // smallest posX.
    std::ranges::sort(tiles, {}, [](const Ref<Tile>& tile) {
        return std::tuple(-tile->place.layer, tile->place.posY, tile->place.posX);
    });
    double wait = 0;
    for (const Ref<Tile>& tile : tiles) {
        tile->hideSymbol(false);
        tile->deactivate();
        // All tiles are recorded before the first one goes, so the board stays busy through the
        // whole sequence.
        _removedTiles.push_back(tile.get());
        later(wait, &TileFlights::removeLeftoverTile, tile);
        wait += TILE_REMOVAL_INTERVAL;
    }
    // The loop adds one interval too many for this purpose: three tiles start at 0, 0.09 and 0.18,
    // and wait ends at 0.27. The report thus comes as the last tile starts to rise.
    later(wait - TILE_REMOVAL_INTERVAL,
          [] { funnel(FunnelController::FUNNEL_LEVEL_X_COLLECT_REMAINING_TILES_ANIM_FINISH); });
}

void TileFlights::removeLeftoverTile(const Ref<Tile>& tile)
{
    constexpr double RISE_TIME = 0.2, RISE_HEIGHT = 40, RISEN_TILE_ALPHA = 0.3;
    // Each tile leaves the grid only when its turn comes, so the count of remaining tiles falls
    // step by step.
    _board.boardUtils().grid().removeTile(*tile);
    SoundsManager::current().playSound("match" + std::to_string(MathUtil::randomInt(1, 8)));
    tween(*tile, RISE_TIME, {.y = tile->y() - RISE_HEIGHT, .alpha = RISEN_TILE_ALPHA}).then([this, tile] {
        tween(*tile, RISE_TIME / 2, {.alpha = 0});
        GameModel::current().scoreUpdate({_board.scoreTextPosition(*tile)});
        onDestroy({tile});
    });
}

void TileFlights::onDestroy(const Tiles& tiles)
{
    TasksSystem& tasks = _board.boardUtils().tasks();
    // A match arrives as one list and leftover tiles arrive singly, so the last argument is true
    // just for a leftover tile.
    GameModel::current().tasksUpdate(tasks.checkTasks(toGridTiles(tiles), false), tiles.size() == 1);
    for (const Ref<Tile>& tile : tiles) {
        // Registered before the animation starts, so that its end cannot be missed.
        tile->callWhenDestroyed(*this, [this] { tileIsDestroyed(); });
        tile->playDestroyAnimation(tasks.isCollectTilesOnly() || tile->hasGem());
    }
}

void TileFlights::tileIsDestroyed()
{
    // Runs once per tile. While the other tile of a pair is still alive nothing happens, and the
    // last one reports. This relies on a tile's weak reference having expired by the time of its
    // callback.
    if (!hasRemovedTiles())
        GameModel::current().boardStable();
}
