// The steps of tutorials that are shown on the world map and where the player chooses a world.
#include "controller/AutoPopController.h"
#include "controller/SetupMap.h"
#include "display/Stage.h"
#include "managers/PopUpManager.h"
#include "managers/ScreensManager.h"
#include "model/EndGameLoopModel.h"
#include "model/GameModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/TutorialStep.h"
#include "model/TutorialsModel.h"
#include "model/UserModel.h"
#include "services/Context.h"
#include "services/FunnelController.h"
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
void setMapDraggingEnabled(bool isEnabled)
{
    if (TouchSheet* sheet = MapScreen::mapTouchSheet())
        sheet->enabled = isEnabled;
}

void enableMapDragging()
{
    setMapDraggingEnabled(true);
}

/// Moves the map at once so that the node is visible. Positions of highlights are calculated directly afterwards, so
/// the camera must not be moving any more.
void scrollToNode(const IMapControl* node)
{
    // margins, since a house is surrounded by the items that it needs
    constexpr double SIDE_MARGIN = 200, TOP_MARGIN = 250, BOTTOM_MARGIN = 200;
    Map* map = MapScreen::shownMap();
    if (!map || !node)
        return;
    const Point place = node->bounds(Context::stage()).center();
    const Rect seen{SIDE_MARGIN, TOP_MARGIN, AlignUtil::STAGE_WIDTH - 2 * SIDE_MARGIN,
                    AlignUtil::STAGE_HEIGHT - TOP_MARGIN - BOTTOM_MARGIN};
    const DisplayObject& ground = *map->sheet().contents();
    const bool isGliding = Tweens::current().hasRunningTween(ground);
    Tweens::current().stop(ground);
    if (!isGliding && seen.contains(place))
        return;
    setMapDraggingEnabled(true);
    map->camera().zoomMap(map->layer().fromGlobal(place), false, 0, 0);
}

bool isMapShown()
{
    return MapScreen::shownMap() && !ScreensManager::current().isChanging();
}

/// The map is shown, and the player has not won the house on any device.
std::function<bool()> isHouseUnfinished(int house)
{
    return [house] { return isMapShown() && !UserModel::current().isLevelFinished(house); };
}

const IMapControl* mapNodeOfLevel(int levelNo)
{
    const Map* map = MapScreen::shownMap();
    return map ? map->node(levelNo) : nullptr;
}

void closePanels()
{
    PopUpManager::current().closeAllPanels();
}

void closeAndCancelPanels()
{
    AutoPopController::current().clearPendingEvents();
    closePanels();
    if (Map* map = MapScreen::shownMap())
        map->setTouchable(true);
}

void scrollAndDisableDragging(const IMapControl* node)
{
    scrollToNode(node);
    setMapDraggingEnabled(false);
}

/// Shows the message above the guide and an arrow on the path in front of him. The map is not darkened.
void preparePathStep(TutorialVO& step)
{
    constexpr double GUIDE_HEIGHT = 250; // the height of the guide above the first levels
    Map* map = MapScreen::shownMap();
    if (!map || !map->node(4))
        return;
    scrollToNode(map->node(3));
    map->setTouchable(false);
    step.disablerAlpha = 0;
    TutorialStep::highlight(step, {{.bounds = AlignUtil::stageRect()}});
    const auto placeOf = [map](int level) { return map->layer().toGlobal(map->node(level)->pos()); };
    const Point end = placeOf(4), way = end - placeOf(3);
    step.arrows = {{.position = end, .rotation = std::atan2(-way.x, way.y)}};
    TutorialStep::placeMessage(step, Side::ABOVE, placeOf(2) - Point{0, GUIDE_HEIGHT});
}

void enableMapTouches()
{
    if (Map* map = MapScreen::shownMap())
        map->setTouchable(true);
}

void highlightSecondLevel(TutorialVO& step)
{
    scrollAndDisableDragging(mapNodeOfLevel(2));
    const Bubbles level = MapScreen::getLevelAsTutorialBubble(2);
    if (level.empty() || !TutorialStep::highlight(step, {level.front()}))
        return;
    const Rect& place = level.front().bounds;
    step.arrows = {TutorialStep::arrowAt(level.front())};
    TutorialStep::placeMessage(step, Side::ABOVE, {place.center().x, place.y - 100});
}

/// Highlights the house together with the items that it still needs. An open house gets an arrow.
void highlightHouse(TutorialVO& step, int levelNo, bool isOpen)
{
    const Bubbles house = MapScreen::getLevelAsTutorialBubble(levelNo);
    if (!house.empty() && TutorialStep::highlight(step, house) && isOpen)
        step.arrows = {TutorialStep::arrowAt(house.back())};
}

void placeMessageBelow(TutorialVO& step, double distance)
{
    if (step.bubbles.empty())
        return;
    const Rect& place = step.bubbles.front().bounds;
    TutorialStep::placeMessage(step, Side::BELOW, {place.center().x, place.bottom() + distance});
}

void prepareFirstHouseStep(TutorialVO& step)
{
    scrollAndDisableDragging(mapNodeOfLevel(Levels::FIRST_POI_LEVEL_NO));
    highlightHouse(step, Levels::FIRST_POI_LEVEL_NO, false);
    placeMessageBelow(step, -30);
}

std::function<void(TutorialVO&)> prepareHouse(int levelNo)
{
    return [levelNo](TutorialVO& step) {
        scrollAndDisableDragging(mapNodeOfLevel(levelNo));
        highlightHouse(step, levelNo, true);
        if (levelNo == Levels::FIRST_POI_LEVEL_NO)
            placeMessageBelow(step, -30);
    };
}

void prepareUnfinishedHouseStep(TutorialVO& step)
{
    const int house = MapScreen::getLowestUnpassedPoi();
    scrollAndDisableDragging(mapNodeOfLevel(house));
    highlightHouse(step, house, true);
}

void prepareGateStep(TutorialVO& step)
{
    if (const Map* map = MapScreen::shownMap())
        scrollAndDisableDragging(map->lock(1));
    TutorialStep::highlight(step, MapScreen::getGateAsTutorialBubble(1));
    placeMessageBelow(step, 15);
}

void highlightWithArrow(TutorialVO& step, const Bubbles& places)
{
    if (TutorialStep::highlight(step, places))
        step.arrows = {TutorialStep::arrowAt(step.bubbles.front())};
}

void highlightWorldsButton(TutorialVO& step)
{
    highlightWithArrow(step, MapScreen::getWorldsButtonAsTutorialBubble());
}

void highlightEndlessLevelsButton(TutorialVO& step)
{
    highlightWithArrow(step, MapScreen::getEglButtonAsTutorialBubble());
}

bool hasEglButton()
{
    return isMapShown() && !MapScreen::getEglButtonAsTutorialBubble().empty();
}

std::function<bool()> isMapOfWorldShown(int map)
{
    return [map] { return isMapShown() && MapScreen::shownMap()->mapNo() == map; };
}

/// The player is choosing a world, and this one is the newest that is open. No panel is open, such as the story of a
/// world that was just chosen.
std::function<bool()> isNewestWorld(int map)
{
    return [map] {
        return !WorldsScreen::getCurrentMapAsTutorialBubble().empty() && !ScreensManager::current().isChanging() &&
               PopUpManager::current().panelsNo() == 0 && UserModel::current().maxMap() == map;
    };
}

void highlightNewestWorld(TutorialVO& step)
{
    TutorialStep::highlight(step, WorldsScreen::getCurrentMapAsTutorialBubble());
}

void insertReleaseDate(TutorialVO& step)
{
    const Value batching = Context::config()["LEVELS_BATCHING"];
    step.textParams = {batching.isNone() ? "Set Value!" : batching["releaseDate"].text()};
}

int wonLevelCount()
{
    return UserModel::current().maxCompletedLevel();
}

/// The first house can't be played yet, because the player still has to find items for it.
bool isFirstHouseClosed()
{
    return isMapShown() && !GameModel::checkPoiReady(Levels::FIRST_POI_LEVEL_NO) &&
           !UserModel::current().isLevelFinished(Levels::FIRST_POI_LEVEL_NO);
}

/// Players who own a key have already won a house, so the tutorial about houses is skipped.
bool isFirstGateKeyMissing()
{
    return ItemsModel::current().getAmount(ItemsModel::KEY) == 0 &&
           !UserModel::current().isLockOpened(Levels::FIRST_GATE_NO);
}

/// The house can be played, and it is the next thing that the player has to do.
std::function<bool()> isNextHouse(int house)
{
    return [house] { return MapNextStep::nextLevelNo() == house && GameModel::checkPoiReady(house); };
}

/// The player has this number of keys for the first gate, and the configuration wants a tutorial for it.
std::function<bool()> hasGateKeys(int keys)
{
    return [keys] {
        const Value taught = Context::config()["SHOW_GATE_TUTORIAL"];
        return ItemsModel::current().getAmount(ItemsModel::KEY) == keys &&
               !UserModel::current().isLockOpened(Levels::FIRST_GATE_NO) &&
               std::ranges::any_of(taught.items(), [keys](const Value& each) { return each.integer() == keys; });
    };
}

/// All levels before the first gate are won, but at least one house is not. For the first such house, `isMeant` returns
/// true.
std::function<bool()> isFirstUnfinishedHouse(std::function<bool(int house)> isMeant)
{
    return [isMeant = std::move(isMeant)] {
        const int house = MapNextStep::firstUnfinishedHouse(Levels::FIRST_GATE_NO);
        return wonLevelCount() == Levels::LAST_LEVEL_BEFORE_FIRST_GATE &&
               !UserModel::current().isLockOpened(Levels::FIRST_GATE_NO) && house != 0 && isMeant(house);
    };
}

bool isWorldWon(int map)
{
    const LevelsModel& levels = LevelsModel::current();
    return levels.getMap(wonLevelCount()) == map && levels.getMap(wonLevelCount() + 1) != map &&
           UserModel::current().isMapFinished(map);
}

using Funnel = FunnelController;

const TutorialStep::Registration mapSteps{
    {.id = "level2_1_advance",
     .isDue = isMapShown,
     .isPlayerFarEnough = [] { return wonLevelCount() == Context::config()["SHOW_ESCAPE_PRISON_TUTORIAL"].integer(); },
     .funnelStepWhenShown = Funnel::FUNNEL_MAP_TUTORIAL_ESCAPE_PRISON_PLAY,
     .onBegin = closePanels,
     .prepare = preparePathStep,
     .onEnd = enableMapTouches},
    {.id = "level2_2_advance",
     .isDue = isMapShown,
     .isPlayerFarEnough = [] { return wonLevelCount() == 1; },
     .funnelStepWhenShown = Funnel::FUNNEL_MAP_TUTORIAL1_2_PLAY,
     .onBegin = closePanels,
     .prepare = highlightSecondLevel,
     .onEnd = enableMapDragging},
    {.id = "poi1_meet",
     .isDue = isFirstHouseClosed,
     .isPlayerFarEnough = isFirstGateKeyMissing,
     .funnelStepWhenShown = Funnel::FUNNEL_MAP_TUTORIAL3_1_PLAY,
     .funnelStepWhenClosed = Funnel::FUNNEL_MAP_TUTORIAL3_1_PLAY_CLOSED,
     .prepare = prepareFirstHouseStep,
     .onEnd = enableMapDragging},
    {.id = "poi1_advance",
     .isDue = isHouseUnfinished(Levels::FIRST_POI_LEVEL_NO),
     .isPlayerFarEnough = isNextHouse(Levels::FIRST_POI_LEVEL_NO),
     .funnelStepWhenShown = Funnel::FUNNEL_TUTORIAL_POI12,
     .funnelStepWhenClosed = "clickPOI1",
     .onBegin = closeAndCancelPanels,
     .prepare = prepareHouse(Levels::FIRST_POI_LEVEL_NO),
     .onEnd = enableMapDragging},
    {.id = "poi2_advance",
     .isDue = isHouseUnfinished(Levels::SECOND_POI_LEVEL_NO),
     .isPlayerFarEnough = isNextHouse(Levels::SECOND_POI_LEVEL_NO),
     .funnelStepWhenShown = Funnel::FUNNEL_TUTORIAL_POI2,
     .funnelStepWhenClosed = "clickPOI2",
     .onBegin = closeAndCancelPanels,
     .prepare = prepareHouse(Levels::SECOND_POI_LEVEL_NO),
     .onEnd = enableMapDragging},
    {.id = "gate1_meet",
     .isDue = isMapShown,
     .isPlayerFarEnough = hasGateKeys(1),
     .funnelStepWhenShown = Funnel::FUNNEL_MAP_GATE_AFTER_POI1_START,
     .funnelStepWhenClosed = Funnel::FUNNEL_MAP_GATE_AFTER_POI1_CLICKED,
     .prepare = prepareGateStep,
     .onEnd = enableMapDragging},
    {.id = "gate2_meet",
     .isDue = isMapShown,
     .isPlayerFarEnough = hasGateKeys(2),
     .funnelStepWhenShown = Funnel::FUNNEL_MAP_GATE_AFTER_POI2_START,
     .funnelStepWhenClosed = Funnel::FUNNEL_MAP_GATE_AFTER_POI2_CLICKED,
     .prepare = prepareGateStep,
     .onEnd = enableMapDragging},
    {.id = "poi2_have_to_pass",
     .isDue = isMapShown,
     .isPlayerFarEnough = isFirstUnfinishedHouse([](int house) { return house != Levels::THIRD_POI_LEVEL_NO; }),
     .isRepeatable = true,
     .onBegin = closeAndCancelPanels,
     .prepare = prepareUnfinishedHouseStep,
     .onEnd = enableMapDragging},
    {.id = "poi3_have_to_pass_l",
     .isDue = isMapShown,
     .isPlayerFarEnough = isFirstUnfinishedHouse(
         [](int house) { return house == Levels::THIRD_POI_LEVEL_NO && !GameModel::checkPoiReady(house); }),
     .isRepeatable = true,
     .onBegin = closeAndCancelPanels,
     .prepare = prepareUnfinishedHouseStep,
     .onEnd = enableMapDragging},
    {.id = "poi3_have_to_pass_r",
     .isDue = isMapShown,
     .isPlayerFarEnough = isFirstUnfinishedHouse(
         [](int house) { return house == Levels::THIRD_POI_LEVEL_NO && GameModel::checkPoiReady(house); }),
     .isRepeatable = true,
     .onBegin = closeAndCancelPanels,
     .prepare = prepareUnfinishedHouseStep,
     .onEnd = enableMapDragging},
    {.id = "pois_find_stars", .isDue = isMapShown, .isRepeatable = true},
    {.id = "more_level_coming_soon", .isDue = isMapShown, .prepare = insertReleaseDate},
    {.id = "end_game_loop",
     .isDue = hasEglButton,
     .isPlayerFarEnough = [] { return EndGameLoopModel::current().showEndGameTutorial(); },
     .prepare = highlightEndlessLevelsButton},
};

/// After each world, the player is congratulated and led to the next one. The last world only has the first of these
/// steps.
const TutorialStep::Registration worldSteps = [] {
    std::vector<TutorialStep> steps;
    for (int map = 1; map <= SetupMap::MAPS; ++map) {
        const std::string no = std::to_string(map);
        steps.push_back({.id = "finish_map_" + no + "1",
                         .isDue = isMapOfWorldShown(map),
                         .isPlayerFarEnough = [map] { return isWorldWon(map); },
                         .isReplacedByNext = true,
                         .onBegin = closePanels});
        if (map == SetupMap::MAPS)
            break;
        steps.push_back(
            {.id = "finish_map_" + no + "2",
             .isDue = isMapOfWorldShown(map),
             .isPlayerFarEnough = [map] { return isWorldWon(map) && !EndGameLoopModel::current().isAvailable(); },
             .replacesPreviousStep = true,
             .prepare = highlightWorldsButton});
        steps.push_back(
            {.id = "select_map_" + std::to_string(map + 1),
             .isDue = isNewestWorld(map + 1),
             .isPlayerFarEnough = [no] { return TutorialsModel::hasCompletedTutorial("finish_map_" + no + "2"); },
             .prepare = highlightNewestWorld});
    }
    return TutorialStep::Registration(std::span<const TutorialStep>(steps));
}();

} // namespace
