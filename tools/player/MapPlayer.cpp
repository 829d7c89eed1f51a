#include "MapPlayer.h"

#include "RandomPlayer.h"
#include "controller/AutoPopController.h"
#include "controller/Context.h"
#include "controller/ScreensMap.h"
#include "display/Stage.h"
#include "events/MapEvent.h"
#include "managers/ScreensManager.h"
#include "model/GameModel.h"
#include "model/LevelsModel.h"
#include "model/UserModel.h"
#include "touch/Touches.h"
#include "ui/Button.h"
#include "utils/AlignUtil.h"
#include "view/map/Map.h"
#include "view/map/MapLevelPoi.h"
#include "view/map/MapLock.h"
#include "view/screens/MapScreen.h"

#include <algorithm>

namespace {

/// Names and labels; whichever can be reached is pressed, the first one first.
constexpr const char* MAIN_BUTTONS[] = {"Just play",   "selectButton",  "continueButton", "unlockFreeButton",
                                        "claimButton", "playButton",    "gotItButton",    "tryAgainButton",
                                        "okButton",    "lookForButton", "closeButton"};
// In steps.
constexpr int PATIENCE = 200; // until nothing more is expected
constexpr int HESITATION = 5; // before a panel is left
constexpr int LONGEST = 5000;

} // namespace

MapPlayer::MapPlayer(std::function<void(double)> play) : _player(std::move(play))
{
    Context::dispatcher().addListener<MapEvent::Highlight>(
        MapEvent::SET_FOCUS_AND_HIGHLIGHT, *this,
        [this](const MapEvent::Highlight& event) { _shownLevels = event.levelNos; });
}

bool MapPlayer::playUntil(const std::function<bool()>& isTrue)
{
    for (int steps = 0; steps < LONGEST && _idle < PATIENCE && !isTrue(); ++steps)
        step();
    return isTrue();
}

void MapPlayer::step()
{
    const bool isInLevel = ScreensManager::current().currentScreenName() == ScreensMap::GAME_SCREEN;
    bool hasDone = pressButton();
    if (!hasDone && isInLevel && GameModel::current().playing) {
        _story += "level " + std::to_string(GameModel::current().levelNo()) + "\n";
        hasDone = _player.winLevel();
    } else if (!hasDone && !isInLevel) {
        hasDone = goOnMap();
    }
    _idle = hasDone ? 0 : _idle + 1;
    _player.play(0.4);
}

bool MapPlayer::pressButton()
{
    const auto reachable = RandomPlayer::buttons();
    for (const std::string name : MAIN_BUTTONS) {
        const auto button = std::ranges::find_if(
            reachable, [&name](const Button* each) { return each->name == name || each->label() == name; });
        if (button == reachable.end() || (name == "closeButton" && _idle < HESITATION))
            continue;
        _story += name + "\n";
        _player.tap(**button);
        return true;
    }
    return false;
}

// ---- on the map

bool MapPlayer::goOnMap()
{
    const Map* map = MapScreen::shownMap();
    if (!map || !map->isTouchable() || AutoPopController::current().hasEvents())
        return false;
    const IMapControl* place = nextPlace(*map);
    return place && tapPlace(*place);
}

/// Where the map has told to look; else a house that can be played, the next level, a house that lacks something.
IMapControl* MapPlayer::nextPlace(const Map& map) const
{
    for (const int level : _shownLevels)
        if (IMapControl* place = map.node(level))
            return place;
    const UserModel& user = UserModel::current();
    MapLevelPoi* poor = nullptr;
    for (const auto& [number, house] : map.pois()) {
        if (house->state() != MapLevelPoi::State::AVAILABLE)
            continue;
        if (GameModel::checkPoiReady(number))
            return house.get();
        poor = poor ? poor : house.get();
    }
    const int next = user.nextLevel();
    const MapLock* gate = map.currentLock();
    const LockVO* lock = gate ? LevelsModel::current().getLock(gate->levelNo()) : nullptr;
    if (!user.isLevelFinished(next) && !(lock && lock->maxLevel == next))
        return map.node(next);
    return poor;
}

bool MapPlayer::tapPlace(const IMapControl& place)
{
    constexpr int GRID = 6;
    Stage& stage = Context::stage();
    const Rect seen = place.bounds(stage);
    for (int i = 0; i < GRID * GRID; ++i) {
        const int at = (i + GRID * GRID / 2 + GRID / 2) % (GRID * GRID); // from the middle on
        const Point point{seen.x + seen.width * (at % GRID + 0.5) / GRID,
                          seen.y + seen.height * (at / GRID + 0.5) / GRID};
        const DisplayObject* hit = AlignUtil::stageRect().contains(point) ? stage.hitTest(point) : nullptr;
        if (!hit || !hit->isInside(place))
            continue;
        _story += "map " + std::to_string(place.levelNo()) + "\n";
        _shownLevels.clear();
        _player.tap(point);
        return true;
    }
    drag(AlignUtil::screenCenter() - seen.center());
    return false;
}

void MapPlayer::drag(Point way)
{
    constexpr int STEPS = 10;
    constexpr double FARTHEST = 300;
    if (way.length() > FARTHEST)
        way = way * (FARTHEST / way.length());
    Point at = AlignUtil::screenCenter() - way * 0.5;
    Touches::current().begin(1, at);
    for (int i = 0; i < STEPS; ++i) {
        _player.play(0.02);
        Touches::current().move(1, at = at + way * (1.0 / STEPS));
    }
    _player.play(0.2); // held, so that it is not thrown
    Touches::current().end(1, at);
}
