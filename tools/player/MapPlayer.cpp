#include "MapPlayer.h"

#include "RandomPlayer.h"
#include "controller/AutoPopController.h"
#include "display/Stage.h"
#include "events/MapEvent.h"
#include "managers/PopUpManager.h"
#include "managers/ScreensManager.h"
#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "model/LevelsModel.h"
#include "model/MapMerchantModel.h"
#include "model/TutorialsModel.h"
#include "model/UserModel.h"
#include "services/Context.h"
#include "services/ScreensMap.h"
#include "ui/Button.h"
#include "utils/AlignUtil.h"
#include "view/game/Board.h"
#include "view/liveops/LiveOpsMapLevel.h"
#include "view/map/Map.h"
#include "view/map/MapLevelPoi.h"
#include "view/map/MapLock.h"
#include "view/panels/tutorial/TutorialPanel.h"
#include "view/screens/GameScreen.h"
#include "view/screens/MapScreen.h"
#include "view/screens/WorldsScreen.h"

#include <algorithm>

namespace {

/// Names or labels of buttons that continue the game, most important first.
constexpr const char* MAIN_BUTTONS[] = {"startGameButton", "selectButton", "continueButton", "unlockFreeButton",
                                        "claimButton",     "playButton",   "gotItButton",    "tryAgainButton",
                                        "okButton",        "resumeButton", "lookForButton",  "cancelButton",
                                        "closeButton"};
// Numbers of steps without an action.
constexpr int MAX_IDLE_STEPS = 200;              // until `playUntil` gives up
constexpr int IDLE_STEPS_BEFORE_CENTER_TAP = 20; // until the center of the screen is tapped

LiveOpsMapLevel* findNextEventLevel(const Container& view)
{
    for (const Ref<DisplayObject>& child : view.children()) {
        auto* level = dynamic_cast<LiveOpsMapLevel*>(child.get());
        if (level && level->state() == LiveOpsMapLevel::CURRENT)
            return level;
        const auto* group = dynamic_cast<const Container*>(child.get());
        if (LiveOpsMapLevel* found = group && !level && group->isVisible() ? findNextEventLevel(*group) : nullptr)
            return found;
    }
    return nullptr;
}

bool isCloseButton(const std::string& button)
{
    return button == "closeButton" || button == "cancelButton";
}

std::string panelName(const DisplayObject& view)
{
    const Container* parent = view.parent();
    while (parent && !dynamic_cast<const Panel*>(parent))
        parent = parent->parent();
    return parent ? parent->name + ": " : "";
}

} // namespace

MapPlayer::MapPlayer(std::function<void(double)> play) : _player(std::move(play))
{
    Context::dispatcher().addListener<MapEvent::Highlight>(
        MapEvent::SET_FOCUS_AND_HIGHLIGHT, *this,
        [this](const MapEvent::Highlight& event) { _highlightedLevels = event.levelNos; });
}

bool MapPlayer::playUntil(const std::function<bool()>& isTrue, int mostSteps)
{
    _idleSteps = 0;
    for (int steps = 0; steps < mostSteps && _idleSteps < MAX_IDLE_STEPS && !isTrue(); ++steps)
        step();
    return isTrue();
}

void MapPlayer::step()
{
    const bool hasDone = readTutorial() || pressButton() || continueGame() ||
                         (_idleSteps % IDLE_STEPS_BEFORE_CENTER_TAP == IDLE_STEPS_BEFORE_CENTER_TAP - 1 && tapCenter());
    _idleSteps = hasDone ? 0 : _idleSteps + 1;
    _player.play(hasDone && GameModel::current().playing ? 0.1 : 0.4);
}

bool MapPlayer::continueGame()
{
    const std::string& screen = ScreensManager::current().currentScreenName();
    if (screen == ScreensMap::GAME_SCREEN)
        return continueLevel();
    if (screen == ScreensMap::MAP_SCREEN)
        return continueOnMap();
    if (screen == ScreensMap::LIVE_OP_MAP_SCREEN) {
        LiveOpsMapLevel* next = findNextEventLevel(Context::stage());
        return next && PopUpManager::current().panelsNo() == 0 && tapOnMap(*next);
    }
    const auto worlds = WorldsScreen::getCurrentMapAsTutorialBubble();
    if (worlds.empty() || PopUpManager::current().panelsNo() > 0)
        return false;
    _player.tap(worlds.front().bounds.center());
    return true;
}

bool MapPlayer::continueLevel()
{
    const GameModel& game = GameModel::current();
    if (!game.playing || !LevelPlayer::board() || !LevelPlayer::gameScreen().playground().isTouchable() ||
        PopUpManager::current().panelsNo() > 0)
        return false;
    if (std::exchange(_lastStartedLevel, game.levelNo()) != game.levelNo())
        _log += "level " + std::to_string(game.levelNo()) + "\n";
    return game.activeHelper == HelpersModel::BOMB ? throwBomb() : _player.followSolution() || _player.takePair();
}

bool MapPlayer::throwBomb()
{
    const TileGrid::Tiles tiles = LevelPlayer::board()->boardUtils().getTilesRemovableByBomb();
    if (!tiles.empty())
        _player.tap(static_cast<const Tile&>(*tiles.front()));
    return !tiles.empty();
}

/// Taps on the center of the screen, unless the map is there. That opens a chest, or closes a menu above the map.
bool MapPlayer::tapCenter()
{
    const Point middle = AlignUtil::screenCenter();
    const DisplayObject* hit = Context::stage().hitTest(middle);
    const Map* map = MapScreen::shownMap();
    if (!hit || (map && hit->isDescendantOf(*map)))
        return false;
    _log += "the middle\n";
    _player.tap(middle);
    return true;
}

// ---- tutorials

const TutorialPanel* MapPlayer::shownTutorial()
{
    for (const Ref<DisplayObject>& child : PopUpManager::current().displayRoot().children())
        if (const auto* panel = dynamic_cast<const TutorialPanel*>(child.get()))
            if (TutorialsModel::isTutorialDisplayed(panel->initObj.as<TutorialInit>().step.id))
                return panel;
    return nullptr;
}

/// Waits as long as a player needs to read the tutorial, then does what it says. Returns false if none is shown.
bool MapPlayer::readTutorial()
{
    const Weak<const TutorialPanel> panel = shownTutorial();
    if (!panel)
        return false;
    const auto step = panel->initObj.as<TutorialInit>().step;
    _player.play(TUTORIAL_READING_SECONDS);
    if (!panel || !TutorialsModel::isTutorialDisplayed(step.id))
        return true; // it was closed while the player was reading
    _log += "hint " + step.id + "\n";
    followTutorial(*panel.get(), _player);
    return true;
}

void MapPlayer::followTutorial(const TutorialPanel& hint, LevelPlayer& player)
{
    const auto step = hint.initObj.as<TutorialInit>().step;
    if (step.type == TutorialVO::Type::SIMPLE_CLICK)
        player.tap(*hint.childByName("tutorialMessage"));
    else if (step.invisibleBubble) // the tutorial lets the player take any pair
        player.takePair();
    else
        for (const BubbleVO& bubble : step.bubbles) {
            player.tap(bubble.bounds.center());
            if (bubble.type != BubbleVO::Type::TILE)
                break;
        }
}

// ---- panels

bool MapPlayer::pressButton()
{
    return std::ranges::any_of(MAIN_BUTTONS, [this](const std::string& name) {
        return (!isCloseButton(name) || canPressClose()) && pressButton(name);
    });
}

const Button* MapPlayer::mainButton()
{
    for (const std::string name : MAIN_BUTTONS)
        if (const Button* button = isCloseButton(name) ? nullptr : RandomPlayer::findButton(name))
            return button;
    return nullptr;
}

bool MapPlayer::pressButton(const std::string& name)
{
    const Button* button = RandomPlayer::findButton(name);
    if (!button)
        return false;
    _log += panelName(*button) + name + "\n";
    _player.tap(*button);
    return true;
}

// ---- map

/// Taps on the next level or house, or on the button for endless levels or other worlds. Returns false while a panel is
/// about to open or the merchant's parcels are still falling.
bool MapPlayer::continueOnMap()
{
    const Map* map = MapScreen::shownMap();
    if (!map || !map->isTouchable() || PopUpManager::current().panelsNo() > 0 ||
        AutoPopController::current().hasEvents() || MapMerchantModel::current().areParcelsFalling())
        return false;
    if (IMapControl* place = findNextMapControl(*map))
        return tapOnMap(*place);
    return pressButton("eglButton") || // the endless levels, after the last designed one
           (map->mapNo() < UserModel::current().maxMap() && pressButton("worldsButton"));
}

/// Returns what the player should tap next: a level that the map has highlighted, or a house that can be played, or the
/// next level, or a house that still needs items.
IMapControl* MapPlayer::findNextMapControl(const Map& map) const
{
    for (const int level : _highlightedLevels)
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
    if (next <= UserModel::lastReleasedLevel() && !user.isLevelFinished(next) && !(lock && lock->maxLevel == next))
        return map.node(next);
    return poor;
}

bool MapPlayer::tapOnMap(IMapControl& place)
{
    if (!_player.tapOnMap(place))
        return false;
    _log += "map " + std::to_string(place.levelNo()) + "\n";
    _highlightedLevels.clear();
    return true;
}
