/*
 * Shows a house on the map as locked, available or empty, and the slots beside it that items fly
 * into. update() finds the state, and setState() turns it into filter, tap action and tooltip. A
 * tap goes through onTap() to openPanel(), which picks the panel. For a flight, startItemsFlying()
 * blocks touches and shows the slots, finishItemsFlying() breaks the padlock if it is due, and a
 * delayed hideItemTargets() allows touches again. Flights and tutorials share the same slots,
 * which are not removed while a tutorial is displayed.
 */
#include "view/map/MapLevelPoi.h"

#include "controller/AutoPopController.h"
#include "events/TutorialEvent.h"
#include "events/UserEvent.h"
#include "managers/LangManager.h"
#include "managers/ToolTipManager.h"
#include "model/GameModel.h"
#include "model/LevelsModel.h"
#include "model/LivesModel.h"
#include "model/TutorialsModel.h"
#include "model/UserModel.h"
#include "services/Context.h"
#include "services/EventsMap.h"
#include "tween/Tweens.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "utils/MathUtil.h"

#include <algorithm>

namespace {

constexpr double ITEM_FLIGHT_TIME = 1.2;
constexpr double SLOTS_FADE_IN_TIME = 0.3, SLOTS_FADE_OUT_TIME = 0.6, SLOTS_ALPHA = 0.9;
// After the items have landed, the map waits this many seconds, or until the padlock has broken, before it shows what
// comes next.
constexpr double DELAY_AFTER_ITEMS_LANDED = 0.5;
// Seconds from the end of the items' animation until the house takes touches again.
constexpr double TOUCH_BLOCK_TIME_AFTER_ITEM_FLIGHT = 0.4;
constexpr double TUTORIAL_CHECK_INTERVAL = 0.1;  // seconds between two checks whether the tutorial has ended
constexpr int LEVEL_NO_ABOVE_ALL_LEVELS = 10000; // for a house without a last level: more than any level's number

} // namespace

// The stage's number identifies the house to the models and panels, while its level names the
// picture, the texts and the layout entry: level 7 leads to "poi7". A last level of 0 or 1 counts
// as none and becomes 10000.
MapLevelPoi::MapLevelPoi(const LevelVO& firstStage)
    : SlotNode("MapOffsets.poi" + std::to_string(firstStage.level)),
      _levelNo(firstStage.number),
      _poiNo(firstStage.level),
      _zone(firstStage.zone),
      _maxLevel(firstStage.maxLevel < 2 ? LEVEL_NO_ABOVE_ALL_LEVELS : firstStage.maxLevel),
      _characterOffset{static_cast<double>(firstStage.chrOffsetX), static_cast<double>(firstStage.chrOffsetY)},
      _prizeOffset{static_cast<double>(firstStage.prOffsetX), static_cast<double>(firstStage.prOffsetY)},
      _characterDir(firstStage.chrDir)
{
    const std::string name = "poi" + std::to_string(_poiNo);
    showPicture(name, name);
    setPosition(firstStage.pos);
    this->name = name;
    EventSender& dispatcher = Context::dispatcher();
    // The text tooltips hold finished strings, so they are assigned again when the language
    // changes.
    listen(dispatcher, UserEvent::LOCALE_CHANGE, &MapLevelPoi::updateTextToolTip);
    listen(dispatcher, OpenPanelEvent::LEVEL_START_PANEL, &MapLevelPoi::removeItemTargets);
    listen(dispatcher, OpenPanelEvent::STORY_PANEL, &MapLevelPoi::removeItemTargets);
}

MapLevelPoi::State MapLevelPoi::findState(int currentLock) const
{
    const UserModel& user = UserModel::current();
    const LevelsModel& levels = LevelsModel::current();
    // This comes first, so a house beyond the zone of the last released level is locked even if
    // there is no lock to be found.
    if (_zone > levels.getZone(UserModel::lastReleasedLevel()))
        return State::LOCKED;
    const LockVO* lock = levels.getLock(currentLock);
    if (!lock || user.isLevelFinished(_levelNo))
        return State::EMPTY;
    // A lock that begins at level 1 has no level before it and counts as reached. If a lock has
    // minLevel 21 and maxLevel 41, a house with last level 30 is available once level 20 is
    // finished. With last level 41 it stays locked, as the upper bound is exclusive.
    const bool isZoneReached = lock->minLevel <= 1 || user.isLevelFinished(lock->minLevel - 1);
    return isZoneReached && lock->minLevel <= _maxLevel && _maxLevel < lock->maxLevel ? State::AVAILABLE
                                                                                      : State::LOCKED;
}

void MapLevelPoi::update(int currentLock, bool mayCall)
{
    setState(findState(currentLock));
    // Needs the state that was just set. The sign appears once the house's last level is finished
    // or checkPoiReady() agrees, and it acts like a tap on the house.
    if (mayCall && _state == State::AVAILABLE &&
        (UserModel::current().isLevelFinished(_maxLevel) || GameModel::checkPoiReady(_levelNo)))
        showSign([this] { onTap(); });
}

void MapLevelPoi::setState(State state)
{
    // An unchanged state leaves everything as it is, so repeated updates don't build the tooltip
    // anew.
    if (std::exchange(_state, state) == state)
        return;
    // What the old state has set goes first, so each branch adds only its own: a locked house
    // turns grey and gets no tap action, the other two get the action without the filter.
    DisplayUtil::clearFilter(*button->view());
    button->setAction({});
    ToolTipManager& tips = ToolTipManager::current();
    tips.clearToolTip(*button);
    if (state == State::LOCKED) {
        DisplayUtil::greyOut(*button->view());
        return updateTextToolTip();
    }
    button->setAction([this] { onTap(); });
    if (state == State::EMPTY) {
        clearPrompts();
        return updateTextToolTip();
    }
    const Ref<PoiToolTip> items = make<PoiToolTip>(_levelNo, button.get());
    items->update();
    tips.assignCustomToolTip(items, *button, {});
}

/// Assigns the tooltip of a locked or a won house. A locked house also shows it after a tap.
void MapLevelPoi::updateTextToolTip()
{
    // An available house has the tooltip with its items, which a change of language must not
    // replace with a text.
    if (_state != State::LOCKED && _state != State::EMPTY)
        return;
    const bool isLocked = _state == State::LOCKED;
    ToolTipManager::current().assignToolTip(isLocked ? lockedToolTipText()
                                                     : LangManager::current().getLang("tooltip_poi_empty"),
                                            *button, {}, {.offset = FINGER_TO_TOOLTIP_OFFSET, .showsOnTap = isLocked});
}

/// The name of the house, and the level that unlocks it if that level is released.
std::string MapLevelPoi::lockedToolTipText() const
{
    const LangManager& texts = LangManager::current();
    const std::string name = texts.getLang("poi" + std::to_string(_poiNo));
    const LockVO* lock = LevelsModel::current().getLock(_zone);
    if (!lock || lock->minLevel > UserModel::lastReleasedLevel())
        return name;
    return name + "\n" + texts.getLang("tooltip_unlockHelper", lock->minLevel);
}

void MapLevelPoi::onTap()
{
    ToolTipManager::current().closeAllToolTips();
    if (!EventsMap::isPanelOpen(OpenPanelEvent::LEVEL_START_PANEL.name) &&
        !EventsMap::isPanelOpen(OpenPanelEvent::POI_START_PANEL.name))
        openPanel();
    // Comes after openPanel(), which sends CLOSE_TUTORIAL, because the slots are not removed as
    // long as a tutorial is displayed.
    removeItemTargets();
}

void MapLevelPoi::openPanel()
{
    EventSender& dispatcher = Context::dispatcher();
    // An empty house opens its panel whatever the lives are. For the start panel, waiting events
    // of AutoPopController matter only while there is a full life; they then hold it back, yet the
    // tutorial is still told to close.
    if (_state == State::EMPTY)
        dispatcher.send(OpenPanelEvent::POI_COMPLETE_PANEL, {.initObj = {_levelNo}});
    else if (!GameModel::checkPoiReady(_levelNo))
        dispatcher.send(OpenPanelEvent::POI_UNLOCK_PANEL, {.initObj = {_levelNo}});
    else if (LivesModel::current().fullLives() == 0 || !AutoPopController::current().hasEvents())
        LivesModel::current().openLevelStartPanel(OpenPanelEvent::POI_START_PANEL, _levelNo);
    dispatcher.send(TutorialEvent::CLOSE_TUTORIAL);
}

void MapLevelPoi::showItemTargets()
{
    // A call left from an earlier flight would allow touches in the middle of the new one.
    cancelLater(&MapLevelPoi::hideItemTargets);
    if (_itemTargets) {
        // The slots may still be fading in, so that tween is stopped before the final alpha is
        // set.
        Tweens::current().stop(*_itemTargets);
        return _itemTargets->setAlpha(SLOTS_ALPHA);
    }
    if (!parent())
        return;
    // The slots become a sibling of the house, not its child, so their place is worked out in the
    // parent's coordinates.
    _itemTargets = parent()->addChild(make<PoiToolTip>(_levelNo));
    _itemTargets->setTouchable(true);
    _itemTargets->update(true);
    updateSignVisibility();
    // Without a padlock to show, the flag is set at once. Otherwise startItemsFlying() sets it
    // when an item heads for an unsolved slot.
    _shouldBreakLock = !_itemTargets->checkToShowLock();
    const Point own = offset("tooltip");
    // A zero offset means that the layout gives none, and the slots then go to pos().
    const Point place = own == Point() ? pos() : position() + own;
    LayoutManager::scale(_itemTargets.get(), key("tooltip"));
    // Centres the slots above the place: with a width of 200 and a background height of 90, the
    // place (500, 300) gives (400, 210).
    _itemTargets->setPosition(place - Point{_itemTargets->width() / 2, _itemTargets->bgHeight()});
    _itemTargets->pointAt(pos());
    _itemTargets->setAlpha(0);
    tween(*_itemTargets, SLOTS_FADE_IN_TIME, {.alpha = SLOTS_ALPHA});
    DisplayUtil::addTouchAction(*_itemTargets, {.onRelease = [this](Point) { onItemTargetsTap(); }});
}

/// The tutorial highlights the house together with its item slots, so a tap on the slots counts as a tap on the house.
void MapLevelPoi::onItemTargetsTap()
{
    if (TutorialsModel::isTutorialDisplayed())
        onTap();
    else
        later(SLOTS_FADE_IN_TIME, &MapLevelPoi::removeItemTargets);
}

void MapLevelPoi::removeItemTargets()
{
    if (!_itemTargets || _isHighlighting || TutorialsModel::isTutorialDisplayed())
        return;
    cancelLater(&MapLevelPoi::hideItemTargets);
    setTouchable(true); // the cancelled call would have done that
    DisplayUtil::clearTouchActions(*_itemTargets);
    // The member is emptied at once, so that updateSignVisibility() and the next showItemTargets()
    // find no slots while the old ones still fade for 0.6 seconds.
    DisplayUtil::fade(*std::exchange(_itemTargets, nullptr), SLOTS_FADE_OUT_TIME);
    updateSignVisibility();
}

// Takes nothing off the screen: it allows touches on the house and its slots again, and repeats
// that every 0.1 seconds while a tutorial is displayed. The slots stay until removeItemTargets()
// runs.
void MapLevelPoi::hideItemTargets()
{
    setTouchable(true);
    if (_itemTargets)
        _itemTargets->setTouchable(true);
    if (TutorialsModel::isTutorialDisplayed())
        later(TUTORIAL_CHECK_INTERVAL, &MapLevelPoi::hideItemTargets);
}

Point MapLevelPoi::flyingItemDestination(double height) const
{
    const int side = MathUtil::flipCoin() ? 1 : -1;
    // The item lands left or right of the house by chance, at a distance of 15 + 8 * 5 = 55 or
    // more. With y 200, a picture 120 high and an item 30 high, its y is 305.
    return {pos().x + (15 + 8 * MathUtil::randomInt(5, 7)) * side,
            std::trunc(y() + button->view()->height() - height / 2)};
}

void MapLevelPoi::startItemsFlying(const Ref<DisplayObject>& item, const std::string& id, int lastAmount, double delay,
                                   const OnLanded& onLanded)
{
    // Touches stay blocked until hideItemTargets() or removeItemTargets() allows them, so
    // finishItemsFlying() has to follow the flights.
    setTouchable(false);
    showItemTargets();
    SmallUnlockPoiItem* slot = _itemTargets->getItemByName(id);
    // An item without a slot here is discarded, but its landing is still reported, so a caller who
    // waits for it goes on.
    if (!slot)
        return discardIcon(item, delay, [onLanded] {
            if (onLanded)
                onLanded(false);
        });
    // The correction holds back what is still in the air. With a lastAmount of 3 it starts at -3,
    // and three landings bring it to 0.
    slot->setFixRequiredValue(-lastAmount);
    if (!slot->solved()) {
        _shouldBreakLock = true;
        _itemTargets->setLockVisible(true);
    }
    // The slots can be removed during the flight, so the slot is held weakly. The landing is
    // reported even if it is gone.
    animateIconIntoSlot(item, *slot, "SmallUnlockPoiItem.icon", ITEM_FLIGHT_TIME, delay, [slot = Weak(slot), onLanded] {
        if (slot)
            slot->setFixRequiredValue(slot->fixRequiredValue() + 1);
        if (onLanded)
            onLanded(false);
    });
}

double MapLevelPoi::finishItemsFlying()
{
    double seconds = DELAY_AFTER_ITEMS_LANDED;
    // The flag is read last and so is cleared only when the padlock really breaks. While items are
    // missing, it stays set for a later flight.
    if (_itemTargets && !_itemTargets->checkToShowLock() && std::exchange(_shouldBreakLock, false))
        seconds = _itemTargets->breakLock();
    // Without a breaking padlock, touches return after 0.4 + 0.5 = 0.9 seconds, and the map goes
    // on after 0.5.
    later(TOUCH_BLOCK_TIME_AFTER_ITEM_FLIGHT + seconds, &MapLevelPoi::hideItemTargets);
    return seconds;
}

std::vector<BubbleVO> MapLevelPoi::asTutorialBubble()
{
    // The flag holds for one call, since it is reset below. It only keeps the slots from being
    // opened here; slots that are already shown are highlighted all the same.
    if (!WITHOUT_TOOLTIP) {
        showItemTargets();
        later(TUTORIAL_CHECK_INTERVAL, &MapLevelPoi::hideItemTargets);
    }
    std::vector<BubbleVO> bubbles{pictureHighlight()};
    if (_itemTargets)
        bubbles.push_back(BubbleVO::withShapeOf(*_itemTargets));
    WITHOUT_TOOLTIP = false;
    return bubbles;
}

std::optional<Point> MapLevelPoi::asTutorialArrow() const
{
    if (!parent())
        return {};
    // With a sign, the arrow points at its top, otherwise at a spot a quarter of the house's
    // height above pos(). The parent converts pos(), which is in its coordinates.
    return hasSign() ? toGlobal(signTop()) : parent()->toGlobal(pos()) - Point{0, height() / 4};
}
