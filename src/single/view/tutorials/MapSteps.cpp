// The steps of tutorials that are shown on the world map and where the player chooses a world.
#include "controller/AutoPopController.h"
#include "controller/Context.h"
#include "controller/FunnelController.h"
#include "controller/SetupMap.h"
#include "display/Stage.h"
#include "managers/PopUpManager.h"
#include "managers/ScreensManager.h"
#include "model/EndGameLoopModel.h"
#include "model/GameModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/TutorialsModel.h"
#include "model/UserModel.h"
#include "systems/tutorials/TutorialStep.h"
#include "tween/Tweens.h"
#include "ui/TouchSheet.h"
#include "utils/AlignUtil.h"
#include "view/map/Map.h"
#include "view/map/MapCamera.h"
#include "view/map/MapLock.h"
#include "view/map/MapNextStep.h"
#include "view/screens/MapScreen.h"
#include "view/screens/WorldsScreen.h"

#include <algorithm>
#include <cmath>

namespace {

using Bubbles = std::vector<BubbleVO>;
using Levels = LevelsModel;
using Side = TutorialStep::Side;

/// The player can't drag the map while a tutorial highlights something on it.
void enableDragging(bool isEnabled)
{
    if (TouchSheet* sheet = MapScreen::mapTouchSheet())
        sheet->enabled = isEnabled;
}

void releaseMap()
{
    enableDragging(true);
}

/// Moves the map at once so that the node is visible. Positions of highlights are calculated directly afterwards, so
/// the camera must not be moving any more.
void lookAt(const IMapControl* node)
{
    // margins, since a house is surrounded by the items that it needs
    constexpr double SIDE = 200, TOP = 250, BOTTOM = 200;
    Map* map = MapScreen::shownMap();
    if (!map || !node)
        return;
    const Point place = node->bounds(Context::stage()).center();
    const Rect seen{SIDE, TOP, AlignUtil::STAGE_WIDTH - 2 * SIDE, AlignUtil::STAGE_HEIGHT - TOP - BOTTOM};
    const DisplayObject& ground = *map->sheet().contents();
    const bool isGliding = Tweens::current().isMoving(ground);
    Tweens::current().stop(ground);
    if (!isGliding && seen.contains(place))
        return;
    enableDragging(true);
    map->camera().zoomMap(map->layer().fromGlobal(place), false, 0, 0);
}

bool isMapShown()
{
    return MapScreen::shownMap() && !ScreensManager::current().isChanging();
}

/// The house has not been won yet, also not on another device.
std::function<bool()> isToBePlayed(int house)
{
    return [house] { return isMapShown() && !UserModel::current().isLevelFinished(house); };
}

const IMapControl* nodeOf(int levelNo)
{
    const Map* map = MapScreen::shownMap();
    return map ? map->node(levelNo) : nullptr;
}

void closePanels()
{
    PopUpManager::current().closeAllPanels();
}

/// Closes all panels and cancels those that were about to open.
void clearMap()
{
    AutoPopController::current().clearPendingEvents();
    closePanels();
    if (Map* map = MapScreen::shownMap())
        map->setTouchable(true);
}

void holdMapAt(const IMapControl* node)
{
    lookAt(node);
    enableDragging(false);
}

// ---- path to the next level

/// Shows the message above the guide and an arrow on the path in front of him. The map is not darkened.
void showWay(TutorialVO& step)
{
    constexpr double GUIDE = 250; // the height of the guide above the first levels
    Map* map = MapScreen::shownMap();
    if (!map || !map->node(4))
        return;
    map->setTouchable(false);
    step.disablerAlpha = 0;
    TutorialStep::light(step, {{.place = AlignUtil::stageRect()}});
    const auto placeOf = [map](int level) { return map->layer().toGlobal(map->node(level)->pos()); };
    const Point end = placeOf(4), way = end - placeOf(3);
    step.arrows = {{.place = end, .rotation = std::atan2(-way.x, way.y)}};
    TutorialStep::placeMessage(step, Side::ABOVE, placeOf(2) - Point{0, GUIDE});
}

void endWay()
{
    if (Map* map = MapScreen::shownMap())
        map->setTouchable(true);
}

void lightSecondLevel(TutorialVO& step)
{
    holdMapAt(nodeOf(2));
    const Bubbles level = MapScreen::getLevelAsTutorialBubble(2);
    if (level.empty() || !TutorialStep::light(step, {level.front()}))
        return;
    const Rect& place = level.front().place;
    step.arrows = {TutorialStep::arrowOn(level.front())};
    TutorialStep::placeMessage(step, Side::ABOVE, {place.center().x, place.y - 100});
}

// ---- houses and gates

/// Includes the items that the house still needs. An open house gets an arrow.
void lightHouse(TutorialVO& step, int levelNo, bool isOpen)
{
    const Bubbles house = MapScreen::getLevelAsTutorialBubble(levelNo);
    if (!house.empty() && TutorialStep::light(step, house) && isOpen)
        step.arrows = {TutorialStep::arrowOn(house.back())};
}

void placeUnder(TutorialVO& step, double distance)
{
    if (step.bubbles.empty())
        return;
    const Rect& place = step.bubbles.front().place;
    TutorialStep::placeMessage(step, Side::BELOW, {place.center().x, place.bottom() + distance});
}

void meetHouse(TutorialVO& step)
{
    holdMapAt(nodeOf(Levels::FIRST_HOUSE));
    lightHouse(step, Levels::FIRST_HOUSE, false);
    placeUnder(step, -30);
}

std::function<void(TutorialVO&)> toHouse(int levelNo)
{
    return [levelNo](TutorialVO& step) {
        holdMapAt(nodeOf(levelNo));
        lightHouse(step, levelNo, true);
        if (levelNo == Levels::FIRST_HOUSE)
            placeUnder(step, -30);
    };
}

void toUnfinishedHouse(TutorialVO& step)
{
    const int house = MapScreen::getLowestUnpassedPoi();
    holdMapAt(nodeOf(house));
    lightHouse(step, house, true);
}

void meetGate(TutorialVO& step)
{
    if (const Map* map = MapScreen::shownMap())
        holdMapAt(map->lock(1));
    TutorialStep::light(step, MapScreen::getGateAsTutorialBubble(1));
    placeUnder(step, 15);
}

// ---- worlds

void lightWithArrow(TutorialVO& step, const Bubbles& places)
{
    if (TutorialStep::light(step, places))
        step.arrows = {TutorialStep::arrowOn(step.bubbles.front())};
}

void lightWorldsButton(TutorialVO& step)
{
    lightWithArrow(step, MapScreen::getWorldsButtonAsTutorialBubble());
}

void lightEglButton(TutorialVO& step)
{
    lightWithArrow(step, MapScreen::getEglButtonAsTutorialBubble());
}

bool hasEglButton()
{
    return isMapShown() && !MapScreen::getEglButtonAsTutorialBubble().empty();
}

/// The map of this world is visible.
std::function<bool()> isShown(int map)
{
    return [map] { return isMapShown() && MapScreen::shownMap()->mapNo() == map; };
}

/// The player is choosing a world, and this one is the newest that is open. No panel is open, such as the story of a
/// world that was just chosen.
std::function<bool()> isNewest(int map)
{
    return [map] {
        return !WorldsScreen::getCurrentMapAsTutorialBubble().empty() && !ScreensManager::current().isChanging() &&
               PopUpManager::current().panelsNo() == 0 && UserModel::current().maxMap() == map;
    };
}

void lightWorld(TutorialVO& step)
{
    TutorialStep::light(step, WorldsScreen::getCurrentMapAsTutorialBubble());
}

void tellRelease(TutorialVO& step)
{
    const Value batching = Context::config()["LEVELS_BATCHING"];
    step.textParams = {batching.isNone() ? "Set Value!" : batching["releaseDate"].text()};
}

// ---- conditions

int levelsWon()
{
    return UserModel::current().maxCompletedLevel();
}

/// The first house can't be played yet, because the player still has to find items for it.
bool isFirstHouseClosed()
{
    return isMapShown() && !GameModel::checkPoiReady(Levels::FIRST_HOUSE) &&
           !UserModel::current().isLevelFinished(Levels::FIRST_HOUSE);
}

/// Players who own a key have already won a house, so the tutorial about houses is skipped.
bool hasNoKey()
{
    return ItemsModel::current().getAmount(ItemsModel::KEY) == 0 &&
           !UserModel::current().isLockOpened(Levels::FIRST_GATE);
}

/// The house can be played, and it is the next thing that the player has to do.
std::function<bool()> toReadyHouse(int house)
{
    return [house] { return MapNextStep::wayOn() == house && GameModel::checkPoiReady(house); };
}

/// The player has this number of keys for the first gate, and the configuration wants a tutorial for it.
std::function<bool()> withKeys(int keys)
{
    return [keys] {
        const Value taught = Context::config()["SHOW_GATE_TUTORIAL"];
        return ItemsModel::current().getAmount(ItemsModel::KEY) == keys &&
               !UserModel::current().isLockOpened(Levels::FIRST_GATE) &&
               std::ranges::any_of(taught.items(), [keys](const Value& each) { return each.whole() == keys; });
    };
}

/// All levels before the first gate are won, but at least one house is not. The first of these houses fulfils the
/// condition.
std::function<bool()> atGateWithout(std::function<bool(int house)> isMeant)
{
    return [isMeant = std::move(isMeant)] {
        const int house = MapNextStep::firstUnfinishedPoi(Levels::FIRST_GATE);
        return levelsWon() == Levels::LAST_BEFORE_GATE && !UserModel::current().isLockOpened(Levels::FIRST_GATE) &&
               house != 0 && isMeant(house);
    };
}

bool isWon(int map)
{
    const LevelsModel& levels = LevelsModel::current();
    return levels.getMap(levelsWon()) == map && levels.getMap(levelsWon() + 1) != map &&
           UserModel::current().isMapFinished(map);
}

using Funnel = FunnelController;

const TutorialStep::Rows rows{
    {.id = "level2_1_advance",
     .isDue = isMapShown,
     .hasCome = [] { return levelsWon() == Context::config()["SHOW_ESCAPE_PRISON_TUTORIAL"].whole(); },
     .shown = Funnel::FUNNEL_MAP_TUTORIAL_ESCAPE_PRISON_PLAY,
     .begin = closePanels,
     .prepare = showWay,
     .finish = endWay},
    {.id = "level2_2_advance",
     .isDue = isMapShown,
     .hasCome = [] { return levelsWon() == 1; },
     .shown = Funnel::FUNNEL_MAP_TUTORIAL1_2_PLAY,
     .begin = closePanels,
     .prepare = lightSecondLevel,
     .finish = releaseMap},
    {.id = "poi1_meet",
     .isDue = isFirstHouseClosed,
     .hasCome = hasNoKey,
     .shown = Funnel::FUNNEL_MAP_TUTORIAL3_1_PLAY,
     .closed = Funnel::FUNNEL_MAP_TUTORIAL3_1_PLAY_CLOSED,
     .prepare = meetHouse,
     .finish = releaseMap},
    {.id = "poi1_advance",
     .isDue = isToBePlayed(Levels::FIRST_HOUSE),
     .hasCome = toReadyHouse(Levels::FIRST_HOUSE),
     .shown = Funnel::FUNNEL_TUTORIAL_POI12,
     .closed = "clickPOI1",
     .begin = clearMap,
     .prepare = toHouse(Levels::FIRST_HOUSE),
     .finish = releaseMap},
    {.id = "poi2_advance",
     .isDue = isToBePlayed(Levels::SECOND_HOUSE),
     .hasCome = toReadyHouse(Levels::SECOND_HOUSE),
     .shown = Funnel::FUNNEL_TUTORIAL_POI2,
     .closed = "clickPOI2",
     .begin = clearMap,
     .prepare = toHouse(Levels::SECOND_HOUSE),
     .finish = releaseMap},
    {.id = "gate1_meet",
     .isDue = isMapShown,
     .hasCome = withKeys(1),
     .shown = Funnel::FUNNEL_MAP_GATE_AFTER_POI1_START,
     .closed = Funnel::FUNNEL_MAP_GATE_AFTER_POI1_CLICKED,
     .prepare = meetGate,
     .finish = releaseMap},
    {.id = "gate2_meet",
     .isDue = isMapShown,
     .hasCome = withKeys(2),
     .shown = Funnel::FUNNEL_MAP_GATE_AFTER_POI2_START,
     .closed = Funnel::FUNNEL_MAP_GATE_AFTER_POI2_CLICKED,
     .prepare = meetGate,
     .finish = releaseMap},
    {.id = "poi2_have_to_pass",
     .isDue = isMapShown,
     .hasCome = atGateWithout([](int house) { return house != Levels::THIRD_HOUSE; }),
     .isRepeatable = true,
     .begin = clearMap,
     .prepare = toUnfinishedHouse,
     .finish = releaseMap},
    {.id = "poi3_have_to_pass_l",
     .isDue = isMapShown,
     .hasCome =
         atGateWithout([](int house) { return house == Levels::THIRD_HOUSE && !GameModel::checkPoiReady(house); }),
     .isRepeatable = true,
     .begin = clearMap,
     .prepare = toUnfinishedHouse,
     .finish = releaseMap},
    {.id = "poi3_have_to_pass_r",
     .isDue = isMapShown,
     .hasCome =
         atGateWithout([](int house) { return house == Levels::THIRD_HOUSE && GameModel::checkPoiReady(house); }),
     .isRepeatable = true,
     .begin = clearMap,
     .prepare = toUnfinishedHouse,
     .finish = releaseMap},
    {.id = "pois_find_stars", .isDue = isMapShown, .isRepeatable = true},
    {.id = "more_level_coming_soon", .isDue = isMapShown, .prepare = tellRelease},
    {.id = "end_game_loop",
     .isDue = hasEglButton,
     .hasCome = [] { return EndGameLoopModel::current().showEndGameTutorial(); },
     .prepare = lightEglButton},
};

/// The last world has no step that leads to another world.
const TutorialStep::Rows worlds = [] {
    std::vector<TutorialStep> steps;
    for (int map = 1; map <= SetupMap::MAPS; ++map) {
        const std::string no = std::to_string(map);
        steps.push_back({.id = "finish_map_" + no + "1",
                         .isDue = isShown(map),
                         .hasCome = [map] { return isWon(map); },
                         .leadsOn = true,
                         .begin = closePanels});
        if (map == SetupMap::MAPS)
            break;
        steps.push_back({.id = "finish_map_" + no + "2",
                         .isDue = isShown(map),
                         .hasCome = [map] { return isWon(map) && !EndGameLoopModel::current().isAvailable(); },
                         .followsOn = true,
                         .prepare = lightWorldsButton});
        steps.push_back({.id = "select_map_" + std::to_string(map + 1),
                         .isDue = isNewest(map + 1),
                         .hasCome = [no] { return TutorialsModel::hasCompletedTutorial("finish_map_" + no + "2"); },
                         .prepare = lightWorld});
    }
    return TutorialStep::Rows(std::span<const TutorialStep>(steps));
}();

} // namespace
