#include "view/map/MapLock.h"

#include "display/Image.h"
#include "display/Quad.h"
#include "display/Stage.h"
#include "events/OpenPanelEvent.h"
#include "events/UserEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/SoundsManager.h"
#include "managers/ToolTipManager.h"
#include "model/HitAreasModel.h"
#include "model/LevelsModel.h"
#include "model/UserModel.h"
#include "services/Context.h"
#include "tween/Tween.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"

namespace {

constexpr double KEY_FLIGHT_TIME = 1, KEY_SLOTS_FADE_TIME = 0.3;
// The map shows what comes next this many seconds after the last key has landed.
constexpr double DELAY_AFTER_KEYS_LANDED = 0.5;

} // namespace

MapLock::MapLock(const LockVO& lock) : SlotNode("MapOffsets.lock" + std::to_string(lock.lockNo)), _lockNo(lock.lockNo)
{
    setPosition(lock.posOpened);
    name = "lock" + std::to_string(_lockNo);
    EventSender& dispatcher = Context::dispatcher();
    listen(dispatcher, UserEvent::LOCALE_CHANGE, &MapLock::updateToolTip);
    listen(dispatcher, OpenPanelEvent::LEVEL_START_PANEL, &MapLock::removeItemTargets);
}

void MapLock::update(bool hasKeysUnderWay)
{
    const UserModel& user = UserModel::current();
    const LockVO* lock = LevelsModel::current().getLock(_lockNo);
    if (!lock || lock->maxLevel - 1 > UserModel::lastReleasedLevel())
        return setState(State::CLOSED);
    if (user.isLockOpened(_lockNo) && !hasKeysUnderWay)
        return setState(State::OPENED);
    const bool isReached = lock->minLevel <= 1 || user.isLevelFinished(lock->minLevel - 1);
    setState(user.isLockOpened(_lockNo - 1) && isReached ? State::CURRENT : State::CLOSED);
}

void MapLock::setState(State state)
{
    const State before = std::exchange(_state, state);
    if (before == state)
        return isOpened() ? void() : updateToolTip(); // the player may have more keys now
    removeSign(0);
    removeItemTargets();
    showGate();
    if (isOpened() && before == State::CURRENT) // otherwise the gate was open before the map was shown
        openDoor();
    const LockVO* lock = LevelsModel::current().getLock(_lockNo);
    if (state == State::CURRENT && lock && UserModel::current().nextLevel() == lock->maxLevel)
        showSign([this] { onTap(); });
    updateToolTip();
}

void MapLock::showGate()
{
    const std::string name = "lock" + std::to_string(_lockNo);
    const bool hasOwnShape = isOpened() && HitAreasModel::current().hasHitArea(name + "o");
    showPicture(name + (isOpened() ? "Opened" : "Closed"), hasOwnShape ? name + "o" : name);
    if (_state == State::CLOSED)
        DisplayUtil::greyOut(*button->view());
    else
        button->setAction([this] { onTap(); }, HitAreaButton::UNLESS_TOOLTIP_SHOWN);
    if (const LockVO* lock = LevelsModel::current().getLock(_lockNo))
        setPosition(isOpened() ? lock->posOpened : lock->posClosed);
}

/// Fades the closed door out as soon as the panel's modal background and the keys have disappeared. A mask limits the
/// old picture to its doorway, because the shadows of two whole pictures would look too dark.
void MapLock::openDoor()
{
    constexpr Rect DOORWAY_BOUNDS{-46, -44, 92, 92}; // relative to the middle of the gate
    const Ref<Image> door = addChildAt(make<Image>(AssetsManager::current().getTexture(name + "Closed")), 1);
    const Ref<Quad> mask = make<Quad>(DOORWAY_BOUNDS.width, DOORWAY_BOUNDS.height);
    mask->setPosition(offset("center") + Point{DOORWAY_BOUNDS.x, DOORWAY_BOUNDS.y});
    door->setMask(mask);
    door->setTouchable(false);
    tween(*door, DOOR_FADE_TIME, {.alpha = 0})
        .after(DOOR_FADE_DELAY)
        .atStart([] { SoundsManager::current().playSound("unlockGate"); })
        .then([door = door.get()] { door->dispose(); });
}

/// Assigns the tooltip: the gate's keys, or a text if it is open. A locked gate also shows it after a tap.
void MapLock::updateToolTip()
{
    if (!button)
        return;
    ToolTipManager& tips = ToolTipManager::current();
    tips.clearToolTip(*button);
    if (isOpened())
        return tips.assignToolTip(LangManager::current().getLang("tooltip_gate_unlocked"), *button, {},
                                  {.offset = FINGER_TO_TOOLTIP_OFFSET});
    const Ref<GateToolTip> keys = make<GateToolTip>(_lockNo, button.get());
    keys->update();
    tips.assignCustomToolTip(keys, *button,
                             {.align = std::string(AlignUtil::ALIGN_CENTER_TOP),
                              .offset = FINGER_TO_TOOLTIP_OFFSET,
                              .showsOnTap = _state == State::CLOSED});
}

void MapLock::onTap()
{
    ToolTipManager::current().closeAllToolTips();
    removeItemTargets();
    Context::dispatcher().send(OpenPanelEvent::GATE_UNLOCK_PANEL, {.initObj = {.lockNo = _lockNo}});
}

void MapLock::startItemsFlying(const Ref<DisplayObject>& item, const std::string& id, int, double delay,
                               const OnLanded& onLanded)
{
    setTouchable(false);
    showItemTargets();
    SmallUnlockGateItem* slot = _itemTargets->getKeyById(std::stoi(id));
    if (!slot)
        return discardIcon(item, delay, [onLanded] {
            if (onLanded)
                onLanded(true);
        });
    slot->setSolved(false);
    animateIconIntoSlot(item, *slot, "SmallUnlockGateItem.icon", KEY_FLIGHT_TIME, delay,
                        [this, slot = Weak(slot), onLanded] {
                            if (slot)
                                slot->setSolved(true);
                            updateToolTip();
                            if (onLanded)
                                onLanded(true);
                        });
}

double MapLock::finishItemsFlying()
{
    setTouchable(true);
    return DELAY_AFTER_KEYS_LANDED;
}

void MapLock::showItemTargets()
{
    if (_itemTargets || !parent())
        return;
    _itemTargets = parent()->addChild(make<GateToolTip>(_lockNo));
    _itemTargets->setTouchable(true);
    _itemTargets->update(true);
    updateSignVisibility();
    _itemTargets->setPosition(pos() - Point{_itemTargets->width() / 2, _itemTargets->height()});
    tweenFrom(*_itemTargets, KEY_SLOTS_FADE_TIME, {.alpha = 0});
    DisplayUtil::addTouchAction(*_itemTargets, {.onRelease = [this](Point place) { onItemTargetsTap(place); }});
}

/// The slots cover a part of the gate, so a tap on them may be meant for the gate.
void MapLock::onItemTargetsTap(Point place)
{
    if (button->view()->bounds(Context::stage()).contains(place))
        onTap();
    else
        removeItemTargets();
}

void MapLock::removeItemTargets()
{
    if (!_itemTargets)
        return;
    DisplayUtil::clearTouchActions(*_itemTargets);
    DisplayUtil::fade(*std::exchange(_itemTargets, nullptr), KEY_SLOTS_FADE_TIME);
    updateSignVisibility();
}

/// The gate that is next to open is shown with its slots for keys.
std::vector<BubbleVO> MapLock::asTutorialBubble()
{
    if (_state == State::CURRENT)
        showItemTargets();
    std::vector<BubbleVO> bubbles{pictureHighlight()};
    if (_itemTargets)
        bubbles.push_back(BubbleVO::withShapeOf(*_itemTargets));
    return bubbles;
}
