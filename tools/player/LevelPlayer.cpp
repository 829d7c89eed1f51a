#include "LevelPlayer.h"

#include "RandomPlayer.h"
#include "controller/Context.h"
#include "controller/ScreensMap.h"
#include "display/Stage.h"
#include "events/GameInit.h"
#include "events/ScreenEvent.h"
#include "managers/PopUpManager.h"
#include "managers/ScreensManager.h"
#include "model/GameModel.h"
#include "model/LevelsModel.h"
#include "time/Clock.h"
#include "touch/Touches.h"
#include "ui/Button.h"
#include "utils/AlignUtil.h"
#include "view/components/MerchantGift.h"
#include "view/game/Board.h"
#include "view/game/Game.h"
#include "view/map/HitAreaButton.h"
#include "view/map/Map.h"
#include "view/map/MapGuide.h"
#include "view/map/MapLevelsHighlighting.h"
#include "view/screens/GameScreen.h"
#include "view/screens/MapScreen.h"

#include <algorithm>

namespace {

// seconds between two checks in `playUntil`; seconds for which a finger touches the screen
constexpr double STEP = 0.1, FINGER = 0.02;

template <class T>
bool isOn(const DisplayObject& view)
{
    for (const Container* above = view.parent(); above; above = above->parent())
        if (dynamic_cast<const T*>(above))
            return true;
    return false;
}

} // namespace

GameScreen& LevelPlayer::screen()
{
    return static_cast<GameScreen&>(*ScreensManager::current().getScreen(ScreensMap::GAME_SCREEN));
}

Board* LevelPlayer::board()
{
    const Game* game = screen().getGame();
    return game ? game->board() : nullptr;
}

bool LevelPlayer::openLevel(int level)
{
    const auto hasBegun = [level] {
        return GameModel::current().gameStarted() && GameModel::current().levelNo() == level &&
               screen().isGameActive() && screen().playground().isTouchable();
    };
    if (placeOnMap(level))
        return playUntil([&] {
            if (const Button* button = RandomPlayer::button("playButton"))
                tap(*button);
            else if (IMapControl* place = placeOnMap(level))
                tapPlace(*place);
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
IMapControl* LevelPlayer::placeOnMap(int level)
{
    const Map* map = MapScreen::shownMap();
    if (!map || !map->isTouchable() || map->guide().isBusy() ||
        (LevelsModel::isPoi(level) && !GameModel::checkPoiReady(level)))
        return nullptr;
    IMapControl* place = map->node(level);
    const auto takesTaps = [](const Ref<DisplayObject>& part) {
        return dynamic_cast<const HitAreaButton*>(part.get()) && part->isTouchable();
    };
    return place && place->isVisible() && std::ranges::any_of(place->children(), takesTaps) ? place : nullptr;
}

bool LevelPlayer::tapPlace(IMapControl& place)
{
    constexpr int GRID = 6;
    Stage& stage = Context::stage();
    const auto light = place.asTutorialBubble();
    const Rect seen = light.empty() ? place.bounds(stage) : light.front().place;
    for (int i = 0; i < GRID * GRID; ++i) {
        const int at = (i + GRID * GRID / 2 + GRID / 2) % (GRID * GRID); // starts in the center
        const Point point{seen.x + seen.width * (at % GRID + 0.5) / GRID,
                          seen.y + seen.height * (at / GRID + 0.5) / GRID};
        const DisplayObject* hit = AlignUtil::stageRect().contains(point) ? stage.hitTest(point) : nullptr;
        // the map is darkened around highlighted levels until the player taps anywhere
        const bool isDark = hit && isOn<MapLevelsHighlighting>(*hit);
        if (!isDark && (!hit || !hit->isInside(place) || isOn<MerchantGift>(*hit)))
            continue;
        tap(point);
        return true;
    }
    drag(AlignUtil::screenCenter() - seen.center());
    return false;
}

void LevelPlayer::drag(Point way)
{
    constexpr int STEPS = 10;
    constexpr double FARTHEST = 300;
    if (way.length() > FARTHEST)
        way = way * (FARTHEST / way.length());
    Point at = AlignUtil::screenCenter() - way * 0.5;
    Touches::current().begin(1, at);
    for (int i = 0; i < STEPS; ++i) {
        play(0.02);
        Touches::current().move(1, at = at + way * (1.0 / STEPS));
    }
    play(0.2); // held still before it is lifted, so that the map does not glide on
    Touches::current().end(1, at);
}

bool LevelPlayer::playUntil(const std::function<bool()>& isTrue, double seconds)
{
    for (double time = 0; time < seconds && !isTrue(); time += STEP)
        play(STEP);
    return isTrue();
}

void LevelPlayer::play(double seconds)
{
    constexpr double MOMENT = 0.25;
    for (; seconds > 1e-6; seconds -= MOMENT) {
        const double moment = std::min(seconds, MOMENT);
        _play(moment);
        if (onMoment)
            onMoment(moment);
    }
}

double LevelPlayer::secondsToSee(Point place)
{
    return std::max(0.0, Button::seenFrom(*Context::stage().hitTest(place)) - Clock::current().seconds());
}

void LevelPlayer::tap(Point place)
{
    play(secondsToSee(place));
    tapAtOnce(place);
}

void LevelPlayer::tapAtOnce(Point place)
{
    constexpr double AGAIN = 0.12; // seconds between two taps
    for (int taps = 0; taps < TAPS; ++taps) {
        if (taps > 0)
            play(AGAIN);
        Touches::current().begin(1, place);
        play(FINGER);
        Touches::current().end(1, place);
        play(FINGER);
    }
}

/// Calculates the position anew after each wait, because the board may move.
void LevelPlayer::tap(const Tile& tile)
{
    // after a tap nearby, the player needs so many seconds to see the tile that was below
    constexpr double NEAR = 40, SIGHT = 0.3;
    const Ref<Container> board = tile.parent();
    const Point center = tile.center();
    const auto place = [&] { return board->toGlobal(center); };
    if ((place() - _lastTile).length() < NEAR)
        play(SIGHT);
    play(secondsToSee(place()));
    _lastTile = place();
    tapAtOnce(_lastTile);
}

/// Checks each tile before tapping it: after the first tap the board may have changed, or the pair may be gone because
/// its other tile was selected already.
void LevelPlayer::tapAll(std::span<ITile* const> tiles)
{
    const auto isThere = [](const ITile& tile) {
        const auto& [layer, posX, posY] = tile.place;
        return board() && board()->boardUtils().grid().getTile(layer, posY, posX) == &tile;
    };
    std::vector<Weak<const Tile>> seen;
    for (const ITile* tile : tiles)
        seen.emplace_back(static_cast<const Tile*>(tile));
    for (const auto& tile : seen)
        if (const Tile* still = tile.get(); still && isThere(*still))
            tap(*still);
}

void LevelPlayer::tap(const DisplayObject& view)
{
    tap(view.measure(view.matrixTo(nullptr)).center());
}

bool LevelPlayer::takePair()
{
    if (!board())
        return false;
    const BoardUtils& utils = board()->boardUtils();
    const TileGrid::Tiles free = utils.grid().getSelectableTiles();
    const auto alone = std::ranges::find_if(free, &ITile::goesAlone);
    if (alone != free.end()) {
        tap(static_cast<const Tile&>(**alone));
        return true;
    }
    const auto pairs = utils.getSelectablePairs();
    if (pairs.empty())
        return false;
    tapAll(pairs.front());
    return true;
}

bool LevelPlayer::followWay()
{
    if (!board())
        return false;
    const TileGrid& grid = board()->boardUtils().grid();
    for (const auto& step : board()->boardUtils().way) {
        const TileGrid::Tiles tiles = grid.getTiles(step);
        if (tiles.size() != step.size())
            continue; // already taken
        if (!std::ranges::all_of(tiles, [&](const ITile* tile) {
                return grid.isSelectableTile(*tile) && (tiles.size() == 1 || tile->matches(*tiles.front()));
            }))
            return false; // other tiles were taken than the solution expects
        tapAll(tiles);
        return true;
    }
    return false;
}

bool LevelPlayer::takeAll()
{
    constexpr double LONG = 120;
    return playUntil(
        [this] {
            followWay();
            return BoardUtils::current().isOver();
        },
        LONG);
}

bool LevelPlayer::winLevel()
{
    const auto isOver = [] { return ScreensManager::current().currentScreenName() != ScreensMap::GAME_SCREEN; };
    return playUntil(
        [&] {
            if (board() && GameModel::current().playing && screen().playground().isTouchable())
                followWay();
            return isOver();
        },
        300);
}

void LevelPlayer::endPairs()
{
    constexpr size_t FACES = 34; // the first symbols of the set match only themselves
    const TileGrid& grid = board()->boardUtils().grid();
    size_t free = 0, covered = 0;
    for (const Ref<Tile>& tile : board()->allTiles())
        tile->setSymbol(BoardConfig::TILE_SET_FULL[(grid.isSelectableTile(*tile) ? free : covered)++ % FACES]);
}
