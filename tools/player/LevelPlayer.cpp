/*
 * Plays levels by sending touches to the running game and letting its time pass. Targets are
 * looked up in the display tree or in the board's grid, turned into points on the stage and tapped
 * by `tapImmediately`. Waiting goes through `play`, which hands the time to `_play` in slices and
 * calls `onStep` after each; `playUntil` repeats this until a condition holds. Some of these
 * conditions also act, tapping on the next button or tile in each round. Time passes during a tap
 * too, so a board, tile or position found before it may be out of date afterwards.
 */
#include "LevelPlayer.h"

#include "RandomPlayer.h"
#include "display/Stage.h"
#include "events/GameInit.h"
#include "events/ScreenEvent.h"
#include "managers/PopUpManager.h"
#include "managers/ScreensManager.h"
#include "model/GameModel.h"
#include "model/LevelsModel.h"
#include "services/Context.h"
#include "services/ScreensMap.h"
#include "time/Clock.h"
#include "touch/Touches.h"
#include "ui/Button.h"
#include "utils/AlignUtil.h"
#include "view/components/MerchantGift.h"
#include "view/game/Board.h"
#include "view/game/Game.h"
#include "view/map/HitAreaButton.h"
#include "view/map/Map.h"
#include "view/map/MapFlow.h"
#include "view/map/MapLevelsHighlighting.h"
#include "view/screens/GameScreen.h"
#include "view/screens/MapScreen.h"

#include <algorithm>

namespace {

// seconds between two checks in `playUntil`; seconds for which a finger touches the screen
constexpr double CONDITION_CHECK_INTERVAL = 0.1, TOUCH_DURATION = 0.02;

// The search starts at the parent, so a view that is a `T` itself does not count.
template <class T>
bool hasParent(const DisplayObject& view)
{
    for (const Container* above = view.parent(); above; above = above->parent())
        if (dynamic_cast<const T*>(above))
            return true;
    return false;
}

} // namespace

GameScreen& LevelPlayer::gameScreen()
{
    return static_cast<GameScreen&>(*ScreensManager::current().getScreen(ScreensMap::GAME_SCREEN));
}

Board* LevelPlayer::board()
{
    const Game* game = gameScreen().getGame();
    return game ? game->board() : nullptr;
}

bool LevelPlayer::openLevel(int level)
{
    const auto hasBegun = [level] {
        return GameModel::current().gameStarted() && GameModel::current().levelNo() == level &&
               gameScreen().isGameActive() && gameScreen().playground().isTouchable();
    };
    // The way is chosen once, before any time passes: if the map is still moving now, the level is
    // opened directly below.
    if (findLevelOnMap(level))
        return playUntil([&] {
            // The button goes first, so that the place on the map is not tapped again while the
            // button is there. Each round taps at most one of the two and then asks whether the
            // level has begun.
            if (const Button* button = RandomPlayer::findButton("playButton"))
                tap(*button);
            else if (IMapControl* place = findLevelOnMap(level))
                tapOnMap(*place);
            return hasBegun();
        });
    GameModel::current().setMapStarted(true); // so that the level that is being played can be left
    PopUpManager::current().closeAllPanels();
    GameModel::current().tasks.clear();
    LevelsModel::SELECTED_MAP = LevelsModel::current().getMap(level);
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::GAME_SCREEN, GameInit{.level = level}});
    return playUntil(hasBegun);
}

/// Returns the level's view on the shown map, or null if the map is moving or the level can't be played there.
IMapControl* LevelPlayer::findLevelOnMap(int level)
{
    const Map* map = MapScreen::shownMap();
    if (!map || !map->isTouchable() || map->flow().isBusy() ||
        (LevelsModel::isPoi(level) && !GameModel::checkPoiReady(level)))
        return nullptr;
    IMapControl* place = map->node(level);
    // Being visible is not enough: one of the direct children has to be a `HitAreaButton` that
    // takes taps.
    const auto takesTaps = [](const Ref<DisplayObject>& part) {
        return dynamic_cast<const HitAreaButton*>(part.get()) && part->isTouchable();
    };
    return place && place->isVisible() && std::ranges::any_of(place->children(), takesTaps) ? place : nullptr;
}

bool LevelPlayer::tapOnMap(IMapControl& place)
{
    constexpr int TEST_POINTS_PER_SIDE = 6;
    Stage& stage = Context::stage();
    const auto light = place.asTutorialBubble();
    const Rect seen = light.empty() ? place.bounds(stage) : light.front().bounds;
    for (int i = 0; i < TEST_POINTS_PER_SIDE * TEST_POINTS_PER_SIDE; ++i) {
        // With 6 points per side, i = 0 gives (0 + 18 + 3) % 36 = 21, which is column 3 in row 3,
        // just right of and below the middle. From i = 15 on the count wraps around to the top
        // left corner, so each point is tried once.
        const int at = (i + TEST_POINTS_PER_SIDE * TEST_POINTS_PER_SIDE / 2 + TEST_POINTS_PER_SIDE / 2) %
                       (TEST_POINTS_PER_SIDE * TEST_POINTS_PER_SIDE); // starts in the center
        const Point point{seen.x + seen.width * (at % TEST_POINTS_PER_SIDE + 0.5) / TEST_POINTS_PER_SIDE,
                          seen.y + seen.height * (at / TEST_POINTS_PER_SIDE + 0.5) / TEST_POINTS_PER_SIDE};
        // Points outside the stage rectangle count as missed, so the map is dragged if no other
        // point fits.
        const DisplayObject* hit = AlignUtil::stageRect().contains(point) ? stage.hitTest(point) : nullptr;
        // the map is darkened around highlighted levels until the player taps anywhere
        const bool isDark = hit && hasParent<MapLevelsHighlighting>(*hit);
        // While the map is dark, a hit on the darkening is accepted although it does not belong to
        // the place. That tap only lights the map again, and the caller has to try once more, as
        // the loop in `openLevel` does. A merchant's gift is passed over even inside the place, so
        // that the tap reaches the place itself.
        if (!isDark && (!hit || !hit->isDescendantOf(place) || hasParent<MerchantGift>(*hit)))
            continue;
        tap(point);
        return true;
    }
    // The map follows the finger, so the way leads from the place to the center of the screen. One
    // drag may not be enough for a distant place.
    dragMap(AlignUtil::screenCenter() - seen.center());
    return false;
}

void LevelPlayer::dragMap(Point way)
{
    constexpr int DRAG_STEPS = 10;
    constexpr double MAX_DISTANCE = 300;
    // Shortens the way but keeps its direction: (-500, 0) becomes (-300, 0). A way of length 0
    // never gets to the division.
    if (way.length() > MAX_DISTANCE)
        way = way * (MAX_DISTANCE / way.length());
    // Half of the way lies on each side of the center, so a drag of 300 begins 150 before it and
    // ends 150 behind it.
    Point at = AlignUtil::screenCenter() - way * 0.5;
    Touches::current().begin(1, at);
    for (int i = 0; i < DRAG_STEPS; ++i) {
        play(0.02);
        Touches::current().move(1, at = at + way * (1.0 / DRAG_STEPS));
    }
    play(0.2); // held still before it is lifted, so that the map does not glide on
    Touches::current().end(1, at);
}

bool LevelPlayer::playUntil(const std::function<bool()>& isTrue, double seconds)
{
    // The condition is tested before the first wait and once more for the result, so it has to
    // stay true when it is asked again. Only the waits of this loop count towards `seconds`; time
    // that the condition itself spends on taps is extra.
    for (double time = 0; time < seconds && !isTrue(); time += CONDITION_CHECK_INTERVAL)
        play(CONDITION_CHECK_INTERVAL);
    return isTrue();
}

void LevelPlayer::play(double seconds)
{
    constexpr double STEP_DURATION = 0.25;
    // Subtracting steps can leave a tiny rest because of rounding, which must not become a step of
    // its own. 0.6 seconds are played as 0.25, 0.25 and 0.1.
    for (; seconds > 1e-6; seconds -= STEP_DURATION) {
        const double moment = std::min(seconds, STEP_DURATION);
        _play(moment);
        if (onStep)
            onStep(moment);
    }
}

double LevelPlayer::secondsUntilTappable(Point place)
{
    // Something has to be hit at this place, because the result of the hit test is dereferenced.
    // If the moment has already passed, the difference is negative and 0 is returned.
    return std::max(0.0, Button::earliestPressTime(*Context::stage().hitTest(place)) - Clock::current().seconds());
}

void LevelPlayer::tap(Point place)
{
    play(secondsUntilTappable(place));
    tapImmediately(place);
}

void LevelPlayer::tapImmediately(Point place)
{
    constexpr double REPEATED_TAP_DELAY = 0.12; // seconds between the taps of a player who taps everything twice
    // Time runs between begin and end, so `onStep` is also called while the finger is down. With
    // two taps per target this takes 0.04 + 0.12 + 0.04 = 0.2 seconds.
    for (int taps = 0; taps < TAPS_PER_TARGET; ++taps) {
        if (taps > 0)
            play(REPEATED_TAP_DELAY);
        Touches::current().begin(1, place);
        play(TOUCH_DURATION);
        Touches::current().end(1, place);
        play(TOUCH_DURATION);
    }
}

/// Calculates the position anew after each wait, because the board may move.
void LevelPlayer::tap(const Tile& tile)
{
    // after a tap nearby, the player needs so many seconds to see the tile that was below
    constexpr double NEARBY_DISTANCE = 40, SECONDS_TO_NOTICE = 0.3;
    // The tile may be gone once time has passed, so its parent is held and its center copied here;
    // the tile is not used after that.
    const Ref<Container> board = tile.parent();
    const Point center = tile.center();
    const auto place = [&] { return board->toGlobal(center); };
    if ((place() - _lastTilePosition).length() < NEARBY_DISTANCE)
        play(SECONDS_TO_NOTICE);
    play(secondsUntilTappable(place()));
    _lastTilePosition = place();
    tapImmediately(_lastTilePosition);
}

/// Checks each tile before tapping it: after the first tap the board may have changed, or the pair may be gone because
/// its other tile was selected already.
void LevelPlayer::tapTiles(std::span<ITile* const> tiles)
{
    // Compares addresses, so another tile that has taken the same position does not count.
    // `getTile` wants `posY` before `posX`, unlike the order in `place`.
    const auto isThere = [](const ITile& tile) {
        const auto& [layer, posX, posY] = tile.place;
        return board() && board()->boardUtils().grid().getTile(layer, posY, posX) == &tile;
    };
    // Time passes during each tap and a tile may be destroyed meanwhile. A weak reference then
    // yields null, where the pointers of the span would dangle.
    std::vector<Weak<const Tile>> seen;
    for (const ITile* tile : tiles)
        seen.emplace_back(static_cast<const Tile*>(tile));
    for (const auto& tile : seen)
        if (const Tile* still = tile.get(); still && isThere(*still))
            tap(*still);
}

void LevelPlayer::tap(const DisplayObject& view)
{
    tap(view.transformedBounds(view.matrixTo(nullptr)).center());
}

bool LevelPlayer::takePair()
{
    if (!board())
        return false;
    const BoardUtils& utils = board()->boardUtils();
    const TileGrid::Tiles free = utils.grid().getSelectableTiles();
    // A tile that needs no partner is taken before any pair.
    const auto alone = std::ranges::find_if(free, &ITile::isSingleTapTile);
    if (alone != free.end()) {
        tap(static_cast<const Tile&>(**alone));
        return true;
    }
    const auto pairs = utils.getSelectablePairs();
    if (pairs.empty())
        return false;
    tapTiles(pairs.front());
    return true;
}

bool LevelPlayer::followSolution()
{
    if (!board())
        return false;
    const TileGrid& grid = board()->boardUtils().grid();
    // No progress is stored: each call starts at the first step and skips those whose tiles are no
    // longer complete. If both tiles of steps one and two are gone, the third step is tapped.
    for (const auto& step : board()->boardUtils().way) {
        const TileGrid::Tiles tiles = grid.getTiles(step);
        if (tiles.size() != step.size())
            continue; // the tiles of this step were already taken
        if (!std::ranges::all_of(tiles, [&](const ITile* tile) {
                return grid.isSelectableTile(*tile) && (tiles.size() == 1 || tile->matches(*tiles.front()));
            }))
            return false; // other tiles were taken than the solution expects
        tapTiles(tiles);
        return true;
    }
    return false;
}

bool LevelPlayer::takeAllTiles()
{
    constexpr double TIMEOUT_SECONDS = 120;
    // The result of `followSolution` is ignored, so if the board no longer matches the solution,
    // this waits until the time is up and returns false.
    return playUntil(
        [this] {
            followSolution();
            return BoardUtils::current().isFinished();
        },
        TIMEOUT_SECONDS);
}

bool LevelPlayer::winLevel()
{
    const auto isOver = [] { return ScreensManager::current().currentScreenName() != ScreensMap::GAME_SCREEN; };
    return playUntil(
        [&] {
            // The board is asked for anew in each round, because it is null between two stages.
            // While the playground takes no taps, the round only lets time pass.
            if (board() && GameModel::current().playing && gameScreen().playground().isTouchable())
                followSolution();
            return isOver();
        },
        300);
}

void LevelPlayer::leaveNoFreePair()
{
    constexpr size_t UNIQUE_SYMBOL_COUNT = 34; // the first symbols of the set match only themselves
    const TileGrid& grid = board()->boardUtils().grid();
    // Free and covered tiles are counted separately, so that covered ones use up no symbols of the
    // free ones. Up to 34 free tiles all differ; a 35th would get index 34 % 34 = 0 again, like
    // the first. A board has to be there.
    size_t free = 0, covered = 0;
    for (const Ref<Tile>& tile : board()->allTiles())
        tile->setSymbol(
            BoardConfig::TILE_SET_FULL[(grid.isSelectableTile(*tile) ? free : covered)++ % UNIQUE_SYMBOL_COUNT]);
}
