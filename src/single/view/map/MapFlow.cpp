/*
 * Listens for map and panel events and decides what follows when the player is back on the map: a
 * camera move, a tutorial, an arrow or a wait. `onMapStable` is the main way in; it settles the
 * special cases first, then tries `showNextStep`, and otherwise ends in
 * `startTutorialOrShowArrow`. Nothing here blocks: a step that has to wait puts itself on a timer
 * with `later` and judges the situation anew when it runs. The end of a world is a chain of
 * triggers, "finishMap", "chooseMap", "moreLevel" and "endGameLoop", where the end of one tutorial
 * calls the next step. The steps share the two arrows, `_isWorldChangePending` and the flags in
 * `Map::savedState`.
 */
#include "view/map/MapFlow.h"

#include "controller/AutoPopController.h"
#include "controller/SetupMap.h"
#include "display/Stage.h"
#include "events/PanelEvent.h"
#include "managers/AssetsManager.h"
#include "managers/ScreensManager.h"
#include "model/AdsModel.h"
#include "model/DialoguesModel.h"
#include "model/EndGameLoopModel.h"
#include "model/GameModel.h"
#include "model/LevelsModel.h"
#include "model/LiveOpsModel.h"
#include "model/MapMerchantModel.h"
#include "model/TutorialsModel.h"
#include "model/UserModel.h"
#include "services/Context.h"
#include "services/EventsMap.h"
#include "tween/Tween.h"
#include "tween/Tweens.h"
#include "ui/Panel.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/MathUtil.h"
#include "view/map/Map.h"
#include "view/map/MapCamera.h"
#include "view/map/MapLevel.h"
#include "view/map/MapLevelPoi.h"
#include "view/map/MoreLevels.h"
#include "view/screens/MapScreen.h"

namespace {

// Seconds between two checks whether a panel, tutorial or animation has ended.
constexpr double IDLE_CHECK_INTERVAL = 0.1;
constexpr double TUTORIAL_DELAY_AFTER_CAMERA_MOVE = 0.5, TUTORIAL_DELAY_IN_NEW_WORLD = 1.01;
constexpr double ENDLESS_LEVELS_ARROW_DELAY = 0.3, ARROW_BOUNCE_DELAY = 0.1;

bool isStartPanelOpen()
{
    return EventsMap::isPanelOpen(OpenPanelEvent::LEVEL_START_PANEL.name) ||
           EventsMap::isPanelOpen(OpenPanelEvent::POI_START_PANEL.name);
}

/// Whether buttons for live events or an ad lie directly above the button of the endless levels. An arrow from above
/// would cover them.
bool isEndlessLevelsButtonBelowOthers()
{
    // All three conditions must hold, so an event whose time has run down to 0 no longer tilts the
    // arrow.
    const auto hasButton = [](const Ref<LiveOpVO>& event) {
        return !event->isCounter() && event->optin && event->timeToOut() > 0;
    };
    return std::ranges::any_of(LiveOpsModel::current().getActiveOpsByType(), hasButton) ||
           AdsModel::current().isTriggerActive(AdsModel::MAP_AD_TRIGGER);
}

} // namespace

MapFlow::MapFlow(Map& map) : _map(map), _arrow(map)
{
    EventSender& dispatcher = Context::dispatcher();
    listen(dispatcher, MapEvent::MAP_STABLE, &MapFlow::onMapStable);
    listen(dispatcher, MapEvent::MAP_CHARACTER, &MapFlow::onMapCharacter);
    listen(dispatcher, MapEvent::CHECK_TUTORIAL, &MapFlow::onCheckTutorial);
    listen(dispatcher, PanelEvent::PANEL_CLOSED, &MapFlow::onPanelClosed);
    // The character keeps this callback, so it holds the guide weakly. Once the guide is gone, the
    // answer is an empty set of obstacles and no dead object is touched.
    map.character().findSpeechBubbleObstacles = [guide = Weak(this)] {
        return guide ? MapCharacter::SpeechBubbleObstacles{MapScreen::areaBetweenBars(), guide->areasToKeepVisible(),
                                                           MapScreen::buttonAreas()}
                     : MapCharacter::SpeechBubbleObstacles();
    };
}

void MapFlow::onWorldChanged()
{
    // On the first run the flag `isTutorialCheckDue` is left untouched here, so a later call of
    // `checkFirstTimeTutorial` can still use it.
    if (!SetupMap::FIRST_RUN)
        checkFirstTimeTutorial(TUTORIAL_DELAY_IN_NEW_WORLD);
    checkCompletedMaxLevel();
}

void MapFlow::onMapStable(const MapEvent::Level& event)
{
    // The same event is passed on to the retry, so the level number and the flags are still those
    // of the level just played.
    if (_map.character().isPlayingEndLevelEmotions()) {
        later(IDLE_CHECK_INTERVAL, &MapFlow::onMapStable, event);
        return;
    }
    EndGameLoopModel& loop = EndGameLoopModel::current();
    // A next level of the loop takes precedence: its start panel opens, and this call leads to no
    // arrow, camera move or tutorial.
    if (loop.nextLevel())
        return loop.openStartPanel();
    if (UserModel::current().maxCompletedLevel() == 1)
        _map.camera().savePosition();
    // The "finishMap" tutorial goes on to `checkChooseMap` by its own callback. Continuing here
    // would run a second sequence beside it.
    if (TutorialsModel::isTutorialShownForTrigger("finishMap"))
        return;
    const bool isFree = !isTutorialDue();
    // Only a due tutorial has to wait for the parcels. Without one, the steps below go on while
    // they are still falling.
    if (!isFree && MapMerchantModel::current().areParcelsFalling()) {
        cancelFirstTimeTutorial(); // otherwise the tutorial would start while parcels are falling
        later(IDLE_CHECK_INTERVAL, &MapFlow::onMapStable, event);
        return;
    }
    const bool isReplay = event.levelNo != 0 && GameModel::current().lastResult.wasZonePassed;
    // In these cases the camera stays where it is and no tutorial is started; just the arrows are
    // brought back.
    if ((event.fromStartPanel && isFree) || isReplay) {
        showEglArrow();
        return restoreArrow();
    }
    // Level 12 completed is a win, and number 0 without completion is a plain return. Level 12 not
    // completed is neither, so it skips `showNextStep` and goes on to the zoom below.
    const bool isWon = event.levelNo != 0 && event.isCompleted, isReturn = event.levelNo == 0 && !event.isCompleted;
    // `showNextStep` must stay the last operand, because it moves the camera and the arrow while
    // it finds its answer.
    if (isFree && (isWon || isReturn) && showNextStep(event.levelNo))
        return restoreArrow();
    // If the zoom reports a change, the tutorial or arrow waits half a second, so that it does not
    // start in the middle of the movement.
    if (_map.camera().updateZoom(true, TutorialsModel::findTutorialByTrigger("returnToMap")))
        later(TUTORIAL_DELAY_AFTER_CAMERA_MOVE, &MapFlow::startTutorialOrShowArrow);
    else
        startTutorialOrShowArrow();
}

// Returns true if the step is settled, even if nothing visible happened. The caller then leaves
// out the zoom and the tutorial.
bool MapFlow::showNextStep(int levelNo)
{
    const MapNextStep next = MapNextStep::findAfterLevel(levelNo, _map.mapNo());
    switch (next.kind) {
    case MapNextStep::Kind::NONE:
        return false;
    case MapNextStep::Kind::CHECK_WORLD_END:
        checkMoveToNextMap();
        return true;
    case MapNextStep::Kind::POINT_AT_LEVEL:
        showArrow(next.levelNo);
        [[fallthrough]];
    case MapNextStep::Kind::FOCUS_LEVEL:
        // An open start panel keeps the camera still, but the arrow from the case above has been
        // requested by then.
        if (!isStartPanelOpen())
            _map.camera().focus(next.levelNo);
        return true;
    // Counts as settled without any action, which keeps the caller from zooming or starting a
    // tutorial while the gate is the next step.
    case MapNextStep::Kind::WAIT_FOR_GATE:
        return true;
    }
    return false;
}

bool MapFlow::isTutorialDue()
{
    return TutorialsModel::isTutorialDisplayed() || TutorialsModel::findTutorialByTrigger("returnToMap");
}

void MapFlow::startTutorialOrShowArrow()
{
    const bool isNext = TutorialsModel::findTutorialByTrigger("returnToMap");
    // A displayed tutorial holds back everything, the arrow too. Being busy holds back only the
    // next tutorial; with none waiting, the arrow appears even behind an open panel.
    if (TutorialsModel::isTutorialDisplayed() || (isNext && isBusy()))
        later(IDLE_CHECK_INTERVAL, &MapFlow::startTutorialOrShowArrow);
    else if (isNext)
        triggerTutorial("returnToMap", &MapFlow::restoreArrow);
    else
        showArrow(MapNextStep::nextLevelNo());
}

void MapFlow::startTutorialWhenIdle()
{
    // Stricter than `startTutorialOrShowArrow`: here the plain arrow also waits until screens,
    // panels and treasures are done.
    if (isBusy())
        later(IDLE_CHECK_INTERVAL, &MapFlow::startTutorialWhenIdle);
    else
        startTutorialOrShowArrow();
}

bool MapFlow::isScreenOrPanelPending()
{
    return ScreensManager::current().isChanging() || AutoPopController::current().hasEvents();
}

bool MapFlow::isBusy() const
{
    return isScreenOrPanelPending() || _map.isTreasureOpening() || PopUpManager::current().panelsNo() > 0;
}

void MapFlow::checkFirstTimeTutorial(double delay)
{
    // The flag is read and cleared in one step, so of two calls in a row only the first sets the
    // timer. Cancelling that timer later does not set the flag again.
    if (std::exchange(Map::savedState.change().isTutorialCheckDue, false))
        later(delay, &MapFlow::startTutorialWhenIdle);
}

// Both timers have to go, because `startTutorialWhenIdle` hands over to
// `startTutorialOrShowArrow`, which may be waiting on a timer of its own. This also drops the call
// that `onMapStable` delays after a camera move.
void MapFlow::cancelFirstTimeTutorial()
{
    cancelLater(&MapFlow::startTutorialOrShowArrow);
    cancelLater(&MapFlow::startTutorialWhenIdle);
}

void MapFlow::onCheckTutorial(const MapEvent::Level& event)
{
    // Replays do not count: with 20 levels completed, an event for level 12 does nothing.
    if (event.levelNo == UserModel::current().maxCompletedLevel())
        TutorialsModel::showTutorialForEvent({.trigger = "levelCounted"});
}

void MapFlow::onMapCharacter(const MapCharacterInit& event)
{
    MapCharacter& character = _map.character();
    if (event.animationType == MapCharacterInit::FLY) {
        const IMapControl* next = getNextLevelForCharacter();
        SavedMapState& place = Map::savedState.change();
        place.lastPlayedLevel = place.lastPlayedPoi = 0; // the guide no longer waits at the level that was played last
        // The callback has an empty body and exists for its capture: the object from `pauseQueue`
        // lives as long as the character keeps the callback.
        character.fly(
            next, [queuePause = AutoPopController::current().pauseQueue()] {}, event.callBackType);
        if (_map.fullTreasureZone() != 0)
            waitUntilGuideHasLanded();
    } else if (event.animationType == MapCharacterInit::EMOTION) {
        // The emotion is played at the current level of the map, not at the number in the event.
        character.emotion(_map.currentLevel(), event.isCompleted);
    } else if (event.animationType == MapCharacterInit::IDLE) {
        character.toControl(_map.node(event.levelNo));
    } else if (event.animationType == MapCharacterInit::EGL) {
        character.toControl(getNextLevelForCharacter(), true, true);
    } else {
        character.toControlAndStop(_map.node(event.levelNo));
    }
}

/// Keeps the panel of a full treasure closed while the guide is flying, because it would hide him.
void MapFlow::waitUntilGuideHasLanded()
{
    // Each round hands a fresh pause to the next timer. When the guide has landed or left the
    // visible part of the map, no timer follows and the last pause is released with its function.
    if (_map.character().isFlyingInArea(_map.sheet().viewport()))
        later(IDLE_CHECK_INTERVAL,
              [this, queuePause = AutoPopController::current().pauseQueue()] { waitUntilGuideHasLanded(); });
}

const IMapControl* MapFlow::getNextLevelForCharacter() const
{
    // A house that is the next step goes before the current level.
    if (const IMapControl* house = _map.poi(MapNextStep::nextLevelNo()))
        return house;
    const MapLevel* level = _map.currentLevel();
    if (!level)
        return nullptr;
    // If the guide may not stand at the current level, he takes the node before it: for level 31
    // that is node 30.
    return level->isVisible() && level->enableForCharacter ? level : _map.node(level->levelNo() - 1);
}

void MapFlow::onTreasuresOpened()
{
    // The flag must be cleared before the call, since `checkMoveToNextMap` sets it again if
    // something else has come in between.
    if (std::exchange(_isWorldChangePending, false))
        checkMoveToNextMap();
}

void MapFlow::checkMoveToNextMap()
{
    // Remembers that the move is still owed, so that `onTreasuresOpened` can resume it. A pending
    // screen ends the call here; a full treasure alone also asks for its chest to be awarded.
    _isWorldChangePending = isScreenOrPanelPending() || _map.fullTreasureZone() != 0;
    if (isScreenOrPanelPending())
        return;
    if (_isWorldChangePending)
        return Context::dispatcher().send(MapEvent::CHECK_AWARD_CHEST);
    if (_map.camera().isMoving()) // the camera returns from the last house
        return void(later(IDLE_CHECK_INTERVAL, &MapFlow::checkMoveToNextMap));
    triggerTutorialOrContinue("finishMap", &MapFlow::checkChooseMap);
}

void MapFlow::checkChooseMap()
{
    triggerTutorialOrContinue("chooseMap", &MapFlow::checkCompletedMaxLevel);
}

void MapFlow::checkCompletedMaxLevel()
{
    // With 99 of 100 released levels completed, the chain ends here; at 100 it goes on.
    if (UserModel::current().maxCompletedLevel() < UserModel::lastReleasedLevel())
        return;
    if (isBusy()) {
        later(IDLE_CHECK_INTERVAL, &MapFlow::checkCompletedMaxLevel);
        return;
    }
    // The arrow must not stay beside the coming tutorials. `showArrowsAndTutorial` asks for it
    // again at the end of the chain.
    hideEglArrow();
    cancelFirstTimeTutorial(); // `showArrowsAndTutorial` starts it again, after the tutorials below
    triggerTutorialOrContinue("moreLevel", &MapFlow::checkEndGameLoop);
}

void MapFlow::checkEndGameLoop()
{
    // The panel check comes first because `triggerTutorial` already starts the tutorial. With a
    // panel open, the chain goes straight on to the arrows.
    if (PopUpManager::current().panelsNo() == 0 && triggerTutorial("endGameLoop", &MapFlow::showArrowsAndTutorial))
        return hideEglArrow();
    showArrowsAndTutorial();
}

void MapFlow::showArrowsAndTutorial()
{
    showEglArrow();
    startTutorialWhenIdle();
}

/// Hides the arrow when a tutorial starts, since the tutorial may show an arrow of its own.
bool MapFlow::triggerTutorial(const char* trigger, void (MapFlow::*next)())
{
    // The tutorial may outlast the guide, so the callback holds it weakly; if the guide is gone,
    // the chain simply ends.
    const bool isTaught =
        TutorialsModel::showTutorialForEvent({.trigger = trigger, .callBack = [guide = Weak(this), next] {
                                                  if (guide)
                                                      (guide.get()->*next)();
                                              }});
    if (isTaught)
        _arrow.hide();
    return isTaught;
}

void MapFlow::triggerTutorialOrContinue(const char* trigger, void (MapFlow::*next)())
{
    // `next` is called here only if no tutorial has started; otherwise the callback of the
    // tutorial calls it.
    if (!triggerTutorial(trigger, next))
        (this->*next)();
}

void MapFlow::showArrow(int levelNo, bool check)
{
    const UserModel& user = UserModel::current();
    const bool isHouse = LevelsModel::isPoi(levelNo);
    // A number below 1 or without a level, such as the one after the last level, leaves the
    // present arrow as it is.
    if (levelNo < 1 || !LevelsModel::current().getLevel(levelNo))
        return;
    // `check` is false when `showAllPoiPassedArrow` calls. Without that, the timer would lead back
    // through `showEglArrow` to this method, again and again.
    if (check) {
        later(ENDLESS_LEVELS_ARROW_DELAY, &MapFlow::showEglArrow);
        const Value ranges = Context::config()["MAX_LEVEL_SHOW_TUTORIAL_ARROW"];
        // Both ends of a range belong to it: with the range 5 to 8, next level 8 gets the arrow
        // and 9 does not.
        const bool isHelped = std::ranges::any_of(ranges.items(), [next = user.nextLevel()](const Value& range) {
            return range[0].integer() <= next && next <= range[1].integer();
        });
        // Houses get their arrow whatever the ranges say. The timer above is already set, so the
        // arrow to the endless levels does not depend on this.
        if (!isHouse && !isHelped)
            return;
    }
    // Once all released levels are completed, an arrow at a level is hidden, while houses can
    // still be pointed at.
    const bool isEnd = !isHouse && user.maxCompletedLevel() == UserModel::lastReleasedLevel();
    if (isEnd)
        _arrow.hide();
    else
        _arrow.pointAt(levelNo);
    if (MapLevelPoi* house = _map.poi(levelNo); house && _arrow.isShown())
        house->removeItemTargets(); // the slots for items would be covered by the arrow
}

void MapFlow::restoreArrow()
{
    if (!_arrow.isShown() && !TutorialsModel::isTutorialDisplayed() && !_map.isHighlightingLevels())
        showArrow(MapNextStep::nextLevelNo());
}

/// The areas on the display stage that no speech bubble may cover: the next level or house with its number or sign, the
/// sign that announces more levels, the arrow, open slots of houses and gates, and the buttons to other worlds.
std::vector<Rect> MapFlow::areasToKeepVisible() const
{
    // Nodes, arrow and slots are measured in the coordinates of the map layer, so each area goes
    // through this matrix.
    const Matrix toStage = _map.layer().matrixTo(&Context::stage());
    OccupiedAreas next(_map.localBounds());
    for (const IMapControl* node :
         std::initializer_list<const IMapControl*>{_map.currentLevel(), _map.node(nextLevelNo())})
        if (node && node->isVisible())
            node->addOccupiedAreas(next);
    std::vector<Rect> areas;
    for (const Rect& area : next.areas())
        areas.push_back(toStage.boundsOf(area));
    if (const MoreLevels* promise = _map.moreLevelsSign())
        areas.push_back(promise->bounds(Context::stage()));
    if (_arrow.isShown())
        areas.push_back(toStage.boundsOf(_arrow.bounds()));
    for (const Rect& way : OccupiedAreas::worldButtonAreas(_map.mapNo()))
        areas.push_back(toStage.boundsOf(way));
    // The layer also holds other children; the cast yields null for these and they are skipped.
    for (const Ref<DisplayObject>& child : _map.layer().children())
        if (const auto* node = dynamic_cast<const IMapControl*>(child.get());
            node && !node->itemSlotsBounds().isEmpty())
            areas.push_back(toStage.boundsOf(node->itemSlotsBounds()));
    return areas;
}

/// Shows the arrow again after the player has closed the panel of a level or house.
void MapFlow::onPanelClosed(const PanelEvent& event)
{
    const auto isFrom = [&name = event.panel->name](std::string_view panel) { return name == panel; };
    // Other panels do not bring the arrow back. If a second panel is still open, `isBusy` holds
    // and the arrow stays away for now.
    if (!isBusy() && (isFrom(OpenPanelEvent::LEVEL_START_PANEL.name) || isFrom(OpenPanelEvent::POI_START_PANEL.name) ||
                      isFrom(OpenPanelEvent::POI_UNLOCK_PANEL.name)))
        restoreArrow();
}

void MapFlow::showAllPoiPassedArrow()
{
    const UserModel& user = UserModel::current();
    const int completed = user.maxCompletedLevel();
    // The gate of the last completed level's zone must be open. With 40 levels completed, the
    // arrow then goes to 41 without the check of the ranges.
    if (completed > 0 && user.isLockOpened(LevelsModel::current().getZone(completed)) &&
        Context::config()["ALL_POI_DONE_ARROW_POINT_AT_MAX_LEVEL"])
        showArrow(completed + 1, false);
}

void MapFlow::showEglArrow()
{
    if (!EndGameLoopModel::current().showEndGameArrow() || TutorialsModel::isTutorialShownForTrigger("endGameLoop") ||
        TutorialsModel::isTutorialShownForTrigger("moreLevel"))
        return showAllPoiPassedArrow();
    // Removing the old arrow first makes repeated calls harmless: `onResize` and the timer in
    // `showArrow` both come here, and one arrow remains.
    hideEglArrow();
    const std::vector<BubbleVO> button = MapScreen::getEglButtonAsTutorialBubble();
    if (button.empty())
        return;
    constexpr Point ARROW_CORNER_OFFSET{22, 22};
    const Rect place = button.front().bounds;
    // For a button with its corner at 100, 200 and its centre at x 140, the upright arrow points
    // at 140, 200. With others above it, the arrow is turned by -45 degrees and points at 122,
    // 222.
    const bool isAslant = isEndlessLevelsButtonBelowOthers();
    Container& screen = *_map.sheet().parent(); // the arrow lies above the map, but below the screen's buttons
    _eglArrow = screen.addChildAt(
        DisplayUtil::showArrow(AssetsManager::current().getTexture("panels/tutorialArrow"),
                               isAslant ? Point{place.x, place.y} + ARROW_CORNER_OFFSET
                                        : Point{place.center().x, place.y},
                               {.angle = MathUtil::degreesToRadians(isAslant ? -45 : 0), .delay = ARROW_BOUNCE_DELAY}),
        screen.indexOf(_map.sheet()).value_or(0) + 1);
    _eglArrow->name = "eglArrow";
}

void MapFlow::hideEglArrow()
{
    // The member is emptied before the arrow is disposed of, so a second call finds nothing to do.
    if (_eglArrow)
        std::exchange(_eglArrow, nullptr)->dispose();
}

void MapFlow::focusNextLevel(std::vector<Rect> areas)
{
    if (TutorialsModel::isTutorialDisplayed())
        return;
    if (_arrow.isShown())
        _arrow.pointAt(_arrow.levelNo()); // something new may stand where the arrow was
    // With the arrow shown, it and the node form one area, so the camera treats them as a unit.
    // Without a node, only the areas of the caller count.
    if (const IMapControl* next = _map.node(nextLevelNo()))
        areas.push_back(_arrow.isShown() ? unite(_arrow.bounds(), next->visibleBounds()) : next->visibleBounds());
    _map.camera().moveIntoView(areas);
}

/// The arrow to the endless levels gets a new position. The arrow on the map moves with the map and is only brought
/// back into view, unless a tutorial is shown or the player has moved the map himself.
void MapFlow::onResize()
{
    if (_eglArrow)
        showEglArrow();
    if (!TutorialsModel::isTutorialDisplayed())
        _map.camera().onResize();
    if (_arrow.isShown() && !_map.sheet().wasMovedByPlayer())
        focusNextLevel();
}
