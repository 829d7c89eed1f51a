/*
 * Reacts to map and panel events with the next thing the player should see: a tutorial, an arrow,
 * a camera move or a flight of the guide. After a level, `onMapStable` goes from the urgent cases
 * to `takeNextStep` and at last to `runLesson`. Steps that cannot run yet ask again every tenth of
 * a second through `later`, so a condition may change between two attempts and is tested afresh.
 * When a world ends, `checkMoveToNextMap` starts a chain of tutorials that finishes in `pointOn`.
 * `_isMoveDue` and the start flag in `Map::memory` carry unfinished business from one call to
 * another.
 */
#include "view/map/MapGuide.h"

#include "controller/AutoPopController.h"
#include "controller/Context.h"
#include "controller/EventsMap.h"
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

constexpr double ASK_AGAIN = 0.1; // seconds between two checks whether something else has ended
// The first value lets a camera movement settle before a tutorial, the second is the wait in a
// newly shown world.
constexpr double LESSON_AFTER_CAMERA = 0.5, FIRST_LESSON = 1.01;
constexpr double EGL_ARROW_WAIT = 0.3, ARROW_WAIT = 0.1;

bool isStartPanelOpen()
{
    return EventsMap::isOpen(OpenPanelEvent::LEVEL_START_PANEL.name) ||
           EventsMap::isOpen(OpenPanelEvent::POI_START_PANEL.name);
}

/// Whether buttons for live events or an ad lie directly above the button of the endless levels. An arrow from above
/// would cover them.
bool isEglButtonBelowOthers()
{
    const auto hasButton = [](const Ref<LiveOpVO>& event) {
        // An event that is only a counter, was not joined or has no time left does not count as a
        // button here.
        return !event->isCounter() && event->optin && event->timeToOut() > 0;
    };
    return std::ranges::any_of(LiveOpsModel::current().getActiveOpsByType(), hasButton) ||
           AdsModel::current().isTriggerActive(AdsModel::MAP_AD_TRIGGER);
}

} // namespace

MapGuide::MapGuide(Map& map) : _map(map), _arrow(map)
{
    EventSender& dispatcher = Context::dispatcher();
    listen(dispatcher, MapEvent::MAP_STABLE, &MapGuide::onMapStable);
    listen(dispatcher, MapEvent::MAP_CHARACTER, &MapGuide::onMapCharacter);
    listen(dispatcher, MapEvent::CHECK_TUTORIAL, &MapGuide::onCheckTutorial);
    listen(dispatcher, PanelEvent::PANEL_CLOSED, &MapGuide::onPanelClosed);
    // The weak reference matters because the character may call this after the guide has been
    // destroyed; it then receives an empty `Kept`.
    map.character().keptFree = [guide = Weak(this)] {
        return guide ? MapCharacter::Kept{guide->nextStepRooms(), MapScreen::sideButtons()} : MapCharacter::Kept();
    };
}

void MapGuide::onNewMap()
{
    if (!SetupMap::FIRST_RUN)
        checkFirstTimeTutorial(FIRST_LESSON);
    // Runs on the first launch as well, but returns at once until the released levels are
    // completed. If they are, it cancels the timer set above once nothing else is going on.
    checkCompletedMaxLevel();
}

// ---- after a level

void MapGuide::onMapStable(const MapEvent::Level& event)
{
    // While the guide still shows his feelings about the result, the whole decision is put off
    // with the same event.
    if (_map.character().isPlayingEndLevelEmotions()) {
        later(ASK_AGAIN, &MapGuide::onMapStable, event);
        return;
    }
    EndGameLoopModel& loop = EndGameLoopModel::current();
    // From here the loop leads the player on by its start panel, so the rest of the method is left
    // out.
    if (loop.nextLevel())
        return loop.openStartPanel();
    if (UserModel::current().maxCompletedLevel() == 1)
        _map.camera().remember();
    // That tutorial continues the chain by itself when it ends, so nothing more may be started
    // beside it.
    if (TutorialsModel::isTeachingAt("finishMap"))
        return;
    // Taken once and used for all decisions below: a due tutorial blocks the shortcut for the
    // start panel as well as the next step.
    const bool isFree = !isLessonDue();
    if (!isFree && MapMerchantModel::current().areParcelsFalling()) {
        cancelFirstTimeTutorial(); // otherwise the tutorial would start while parcels are falling
        later(ASK_AGAIN, &MapGuide::onMapStable, event);
        return;
    }
    // Number 0 stands for no level, so the last result is looked at only after a level was played.
    const bool isReplay = event.levelNo != 0 && GameModel::current().lastEnd.wasZonePassed;
    // A replay takes this way even if a tutorial is due; a return from the start panel does so
    // only if none is.
    if ((event.fromStartPanel && isFree) || isReplay) {
        showEglArrow();
        return keepArrow();
    }
    const bool isWon = event.levelNo != 0 && event.isCompleted, isReturn = event.levelNo == 0 && !event.isCompleted;
    // The operands are in this order because `takeNextStep` already acts. It may run only when no
    // tutorial is due and the level was won or none was played.
    if (isFree && (isWon || isReturn) && takeNextStep(event.levelNo))
        return keepArrow();
    if (_map.camera().updateZoom(true, TutorialsModel::lessonAt("returnToMap")))
        later(LESSON_AFTER_CAMERA, &MapGuide::runLesson);
    else
        runLesson();
}

bool MapGuide::takeNextStep(int levelNo)
{
    // The search gets the world as well as the level, and its answer is only carried out here.
    const MapNextStep next = MapNextStep::after(levelNo, _map.mapNo());
    switch (next.kind) {
    case MapNextStep::Kind::NONE:
        return false;
    case MapNextStep::Kind::GO_ON:
        checkMoveToNextMap();
        return true;
    // Goes on into the next case: an offered level gets the arrow and the camera, while `LOOK`
    // moves the camera alone.
    case MapNextStep::Kind::OFFER:
        showArrow(next.levelNo);
        [[fallthrough]];
    case MapNextStep::Kind::LOOK:
        if (!isStartPanelOpen())
            _map.camera().focus(next.levelNo);
        return true;
    // Nothing to do, but true is needed so that `onMapStable` stops here and does not zoom.
    case MapNextStep::Kind::GATE:
        return true;
    }
    return false;
}

// ---- tutorials

bool MapGuide::isLessonDue()
{
    return TutorialsModel::isTutorialDisplayed() || TutorialsModel::lessonAt("returnToMap");
}

void MapGuide::runLesson()
{
    const bool isNext = TutorialsModel::lessonAt("returnToMap");
    // The two waits differ: a displayed tutorial delays everything, but a busy map delays only a
    // tutorial. With "returnToMap" not waiting, the arrow is shown at once.
    if (TutorialsModel::isTutorialDisplayed() || (isNext && isBusy()))
        later(ASK_AGAIN, &MapGuide::runLesson);
    else if (isNext)
        teach("returnToMap", &MapGuide::keepArrow);
    else
        showArrow(MapNextStep::wayOn());
}

void MapGuide::runLevelStartLesson()
{
    // Waits for a quiet map even if only an arrow will follow, and then leaves the choice to
    // `runLesson`.
    if (isBusy())
        later(ASK_AGAIN, &MapGuide::runLevelStartLesson);
    else
        runLesson();
}

bool MapGuide::isMoreComing()
{
    return ScreensManager::current().isChanging() || AutoPopController::current().hasEvents();
}

bool MapGuide::isBusy() const
{
    // Covers the moment between a full treasure and its panel, when no panel is open yet but one
    // is about to come.
    return isMoreComing() || _map.isAwardComing() || PopUpManager::current().panelsNo() > 0;
}

void MapGuide::checkFirstTimeTutorial(double delay)
{
    // `std::exchange` uses up the flag, so further calls do nothing until it is set again
    // elsewhere.
    if (std::exchange(Map::memory.change().isFirstTimeStart, false))
        later(delay, &MapGuide::runLevelStartLesson);
}

void MapGuide::cancelFirstTimeTutorial()
{
    // The waiting may have reached either method, since `runLevelStartLesson` passes on to
    // `runLesson`, and so both timers are cancelled.
    cancelLater(&MapGuide::runLesson);
    cancelLater(&MapGuide::runLevelStartLesson);
}

void MapGuide::onCheckTutorial(const MapEvent::Level& event)
{
    // Only the highest completed level triggers this; an event for an earlier one is ignored.
    if (event.levelNo == UserModel::current().maxCompletedLevel())
        TutorialsModel::teachAt({.trigger = "levelCounted"});
}

// ---- the guide

void MapGuide::onMapCharacter(const MapCharacterInit& event)
{
    MapCharacter& character = _map.character();
    if (event.animationType == MapCharacterInit::FLY) {
        const IMapControl* next = getNextLevelForCharacter();
        MapMemory& place = Map::memory.change();
        place.levelNo = place.poiNo = 0; // the guide no longer waits at the level that was played last
        // What matters is the capture, not the empty body: the turn in the queue is held until the
        // character lets go of the callback.
        character.fly(
            next, [turn = AutoPopController::current().takeTurn()] {}, event.callBackType);
        if (_map.fullTreasure() != 0)
            waitForFlight();
    } else if (event.animationType == MapCharacterInit::EMOTION) {
        character.emotion(_map.currentLevel(), event.isCompleted);
    } else if (event.animationType == MapCharacterInit::IDLE) {
        character.toControl(_map.node(event.levelNo));
    } else if (event.animationType == MapCharacterInit::EGL) {
        // This case ignores the number in the event and sends the guide to wherever he should
        // stand now.
        character.toControl(getNextLevelForCharacter(), true, true);
    } else {
        character.toControlAndStop(_map.node(event.levelNo));
    }
}

/// Keeps the panel of a full treasure closed while the guide is flying, because it would hide him.
void MapGuide::waitForFlight()
{
    // The turn is taken anew for every interval and travels in the timer's function. The waiting
    // ends as soon as the guide is not flying within the viewport.
    if (_map.character().isFlyingIn(_map.sheet().viewport()))
        later(ASK_AGAIN, [this, turn = AutoPopController::current().takeTurn()] { waitForFlight(); });
}

const IMapControl* MapGuide::getNextLevelForCharacter() const
{
    if (const IMapControl* house = _map.poi(MapNextStep::wayOn()))
        return house;
    const MapLevel* level = _map.currentLevel();
    // Without a current level there is no place for the guide, so callers must pass on or handle a
    // null pointer.
    if (!level)
        return nullptr;
    // A level that is hidden or closed to the guide is replaced by the node one number lower, for
    // example 17 instead of 18.
    return level->isVisible() && level->enableForCharacter ? level : _map.node(level->levelNo() - 1);
}

// ---- the end of a world and of all levels

void MapGuide::onTreasuresOpened()
{
    // Does nothing if no move was waiting. The flag is reset first, because the call below may
    // need to set it once more.
    if (std::exchange(_isMoveDue, false))
        checkMoveToNextMap();
}

void MapGuide::checkMoveToNextMap()
{
    // Set again on each attempt, so it is true only while something stands before the move. It
    // drops to false when the way is free, even if the camera is still moving.
    _isMoveDue = isMoreComing() || _map.fullTreasure() != 0;
    if (isMoreComing())
        return;
    // No screen is pending at this point, so a full treasure is the reason; its award is
    // requested, and `onTreasuresOpened` comes back here.
    if (_isMoveDue)
        return Context::dispatcher().send(MapEvent::CHECK_AWARD_CHEST);
    if (_map.camera().isMoving()) // the camera returns from the last house
        return void(later(ASK_AGAIN, &MapGuide::checkMoveToNextMap));
    teachOrGoOn("finishMap", &MapGuide::checkChooseMap);
}

void MapGuide::checkChooseMap()
{
    teachOrGoOn("chooseMap", &MapGuide::checkCompletedMaxLevel);
}

void MapGuide::checkCompletedMaxLevel()
{
    // Ends the chain for everyone who still has a released level to play, so the tutorials below
    // are reserved for the end of all levels.
    if (UserModel::current().maxCompletedLevel() < UserModel::releasedLevels())
        return;
    if (isBusy()) {
        later(ASK_AGAIN, &MapGuide::checkCompletedMaxLevel);
        return;
    }
    hideEglArrow();
    cancelFirstTimeTutorial(); // that tutorial follows after the ones below
    teachOrGoOn("moreLevel", &MapGuide::checkEndGameLoop);
}

void MapGuide::checkEndGameLoop()
{
    // Tested from left to right: with a panel open, `teach` is not called and the chain goes on to
    // the arrows. If the tutorial starts, the arrow to the endless levels is hidden once more, as
    // a timer may have brought it back.
    if (PopUpManager::current().panelsNo() == 0 && teach("endGameLoop", &MapGuide::pointOn))
        return hideEglArrow();
    pointOn();
}

void MapGuide::pointOn()
{
    showEglArrow();
    runLevelStartLesson();
}

/// Hides the arrow when a tutorial starts, since the tutorial may show an arrow of its own.
bool MapGuide::teach(const char* trigger, void (MapGuide::*next)())
{
    // Trigger and next step are tied together here: when the tutorial ends, `next` is called on
    // the guide, provided that he still exists.
    const bool isTaught = TutorialsModel::teachAt({.trigger = trigger, .callBack = [guide = Weak(this), next] {
                                                       if (guide)
                                                           (guide.get()->*next)();
                                                   }});
    if (isTaught)
        _arrow.hide();
    return isTaught;
}

void MapGuide::teachOrGoOn(const char* trigger, void (MapGuide::*next)())
{
    // Keeps the chain moving when a link has no tutorial, for example straight from "chooseMap" to
    // `checkCompletedMaxLevel`.
    if (!teach(trigger, next))
        (this->*next)();
}

// ---- arrows

void MapGuide::showArrow(int levelNo, bool check)
{
    const UserModel& user = UserModel::current();
    const bool isHouse = LevelsModel::isPoi(levelNo);
    // Returns before any change, so an invalid number neither hides the present arrow nor sets the
    // timer.
    if (levelNo < 1 || !LevelsModel::current().getLevel(levelNo))
        return;
    // The call from `showAllPoiPassedArrow` skips this block. It comes from `showEglArrow`, and a
    // new timer for that would keep the two calling each other without end.
    if (check) {
        later(EGL_ARROW_WAIT, &MapGuide::showEglArrow);
        const Value ranges = Context::config()["MAX_LEVEL_SHOW_TUTORIAL_ARROW"];
        // The limits are inclusive: for a range from 10 to 12, the next levels 10, 11 and 12 are
        // helped, 13 is not.
        const bool isHelped = std::ranges::any_of(ranges.items(), [next = user.nextLevel()](const Value& range) {
            return range[0].whole() <= next && next <= range[1].whole();
        });
        if (!isHouse && !isHelped)
            return;
    }
    const bool isEnd = !isHouse && user.maxCompletedLevel() == UserModel::releasedLevels();
    if (isEnd)
        _arrow.hide();
    else
        _arrow.pointAt(levelNo);
    if (MapLevelPoi* house = _map.poi(levelNo); house && _arrow.isShown())
        house->removeItemTargets(); // the slots for items would be covered by the arrow
}

void MapGuide::keepArrow()
{
    // Keeps an arrow that is already shown in its place, even if it points at something other than
    // the next step.
    if (!_arrow.isShown() && !TutorialsModel::isTutorialDisplayed() && !_map.isDark())
        showArrow(MapNextStep::wayOn());
}

/// The areas on the display stage that no speech bubble may cover: the next level or house with its number or sign, the
/// sign that announces more levels, the arrow, and open slots of houses and gates.
std::vector<Rect> MapGuide::nextStepRooms() const
{
    // Leads from the map layer to the stage, because the areas below are measured on the map and
    // the caller needs them on the stage.
    const Matrix toStage = _map.layer().matrixTo(&Context::stage());
    MapRooms next(_map.ownBounds());
    for (const IMapControl* node :
         std::initializer_list<const IMapControl*>{_map.currentLevel(), _map.node(nextStep())})
        if (node && node->isVisible())
            node->addRooms(next);
    std::vector<Rect> areas;
    for (const Rect& area : next.places())
        areas.push_back(toStage.around(area));
    // The sign is asked for its bounds on the stage directly and so needs no conversion.
    if (const MoreLevels* promise = _map.moreLevels())
        areas.push_back(promise->bounds(Context::stage()));
    if (_arrow.isShown())
        areas.push_back(toStage.around(_arrow.room()));
    for (const Ref<DisplayObject>& child : _map.layer().children())
        if (const auto* node = dynamic_cast<const IMapControl*>(child.get()); node && !node->slots().isEmpty())
            areas.push_back(toStage.around(node->slots()));
    return areas;
}

/// Shows the arrow again after the player has closed the panel of a level or house.
void MapGuide::onPanelClosed(const PanelEvent& event)
{
    const auto isFrom = [&name = event.panel->name](std::string_view panel) { return name == panel; };
    // `isBusy` is tested first: as long as another panel or screen follows, the arrow would only
    // get in its way.
    if (!isBusy() && (isFrom(OpenPanelEvent::LEVEL_START_PANEL.name) || isFrom(OpenPanelEvent::POI_START_PANEL.name) ||
                      isFrom(OpenPanelEvent::POI_UNLOCK_PANEL.name)))
        keepArrow();
}

void MapGuide::showAllPoiPassedArrow()
{
    const UserModel& user = UserModel::current();
    const int completed = user.maxCompletedLevel();
    // After level 25, in a zone whose gate is open, the arrow points at 26 if the setting is on,
    // even outside the ranges of `showArrow`.
    if (completed > 0 && user.isLockOpened(LevelsModel::current().getZone(completed)) &&
        Context::config()["ALL_POI_DONE_ARROW_POINT_AT_MAX_LEVEL"])
        showArrow(completed + 1, false);
}

void MapGuide::showEglArrow()
{
    if (!EndGameLoopModel::current().showEndGameArrow() || TutorialsModel::isTeachingAt("endGameLoop") ||
        TutorialsModel::isTeachingAt("moreLevel"))
        return showAllPoiPassedArrow();
    // The old arrow goes before the new position is known, so if the screen offers no button, none
    // is left.
    hideEglArrow();
    const std::vector<BubbleVO> button = MapScreen::getEglButtonAsTutorialBubble();
    if (button.empty())
        return;
    constexpr Point CORNER_OFFSET{22, 22};
    const Rect place = button.front().place;
    const bool isAslant = isEglButtonBelowOthers();
    Container& screen = *_map.sheet().parent(); // the arrow lies above the map, but below the screen's buttons
    // The arrow takes the index right after the map: with the map at 2 it gets 3, and what lay
    // there moves up.
    _eglArrow = screen.addChildAt(
        DisplayUtil::showArrow(AssetsManager::current().getTexture("panels/tutorialArrow"),
                               isAslant ? Point{place.x, place.y} + CORNER_OFFSET : Point{place.center().x, place.y},
                               {.angle = MathUtil::degreesToRadians(isAslant ? -45 : 0), .delay = ARROW_WAIT}),
        screen.indexOf(_map.sheet()).value_or(0) + 1);
    _eglArrow->name = "eglArrow";
}

void MapGuide::hideEglArrow()
{
    // Resetting the reference first leaves no disposed arrow behind in `_eglArrow`, which
    // `onResize` uses as the sign that one is shown.
    if (_eglArrow)
        std::exchange(_eglArrow, nullptr)->dispose();
}

void MapGuide::lookAtWayOn(std::vector<Rect> areas)
{
    if (TutorialsModel::isTutorialDisplayed())
        return;
    if (_arrow.isShown())
        _arrow.pointAt(_arrow.levelNo()); // something new may stand where the arrow was
    // The arrow and its target are joined into one rectangle, so that the camera does not show one
    // without the other.
    if (const IMapControl* next = _map.node(nextStep()))
        areas.push_back(_arrow.isShown() ? unite(_arrow.room(), next->room()) : next->room());
    _map.camera().bringIntoView(areas);
}

/// The arrow to the endless levels gets a new position. The arrow on the map moves with the map and is only brought
/// back into view, unless a tutorial is shown or the player has moved the map himself.
void MapGuide::onResize()
{
    // Only an existing arrow is placed anew; a resize alone does not make one appear.
    if (_eglArrow)
        showEglArrow();
    if (_arrow.isShown() && !_map.sheet().isInHand())
        lookAtWayOn();
}
