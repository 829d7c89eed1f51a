/*
 * Shows the treasure chest of one map zone with a counter such as "2/5", lets keys fly into it and
 * replaces it with the zone's next chest. `update` looks up which chest the collected keys lead
 * to, then redraws picture and counter; the children are created the first time a chest is shown.
 * Flying keys raise the shown number one by one as they land, while the real number comes from
 * `UserModel`. The change of chests is a chain of delayed calls: fade out, fall, hop, return of
 * the counter, callback.
 */
#include "view/map/MapChest.h"

#include "events/OpenPanelEvent.h"
#include "managers/AssetsManager.h"
#include "managers/SoundsManager.h"
#include "model/TreasuresModel.h"
#include "model/UserModel.h"
#include "records/MapVOs.h"
#include "services/Context.h"
#include "tween/Tween.h"
#include "ui/LayoutParts.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "utils/MathUtil.h"
#include "view/game/elements/CometTail.h"

namespace {

constexpr double CHEST_FADE_TIME = 0.3;
constexpr double KEY_SPACING = 7; // distance between the positions from which several keys start
// Seconds in which each key fades in, between the starts of two keys, and of each key's flight.
constexpr double KEY_FADE_IN_TIME = 0.1, DELAY_BETWEEN_KEYS = 0.2, KEY_FLIGHT_TIME = 1;
// When a key's trail of stars begins and ends, in seconds, and the chance of a star in each frame.
constexpr double TRAIL_START_DELAY = 0.2, TRAIL_END_DELAY = 0.6, TRAIL_STAR_CHANCE = 0.25;
// The next chest falls into its place and hops there. In seconds, pixels and degrees.
constexpr double CHEST_FALL_TIME = 0.7, CHEST_HOP_TIME = 0.2, CHEST_HOP_HEIGHT = 25, CHEST_HOP_ROTATION = 5;
constexpr double CHEST_HOP_SCALE = 1.4, KEY_COUNTER_GROW_TIME = 0.3, DELAY_AFTER_CHEST_DROP = 1;

} // namespace

// The record's `chestNo` is the zone here, whereas `_chestNo` is the chest's level within that
// zone. The chest stays hidden until `update` decides that it may be seen.
MapChest::MapChest(const ChestVO& chest) : _zone(chest.chestNo)
{
    name = "chest" + std::to_string(_zone);
    setPosition(chest.pos);
    setVisible(false);
}

/// No chest is visible before the player has won his first level (`isZoneCurrent` returns false until then), because
/// the pictures of chests are not loaded before.
void MapChest::update(int keysUnderWay)
{
    const UserModel& user = UserModel::current();
    // The lookup comes last, so `_chestNo` and `_neededKeys` keep their old values while the zone
    // is neither passed nor current.
    setVisible((user.isZonePassed(_zone) || user.isZoneCurrent(_zone)) && updateCurrentChest());
    if (!isVisible())
        return;
    showChest();
    // Keys that are still flying are already in the collected number. With 5 collected and 2 under
    // way the counter starts at 3, and the two landings bring it to 5.
    showKeyCount(collectedKeys() - keysUnderWay);
}

// Returns false if the zone has no chest for this number of keys, and sets both fields to 0 then.
bool MapChest::updateCurrentChest()
{
    const ZoneTreasureLevelVO* chest = TreasuresModel::current().getTreasureByZoneAndKeys(_zone, collectedKeys());
    _chestNo = chest ? chest->level : 0;
    _neededKeys = chest ? chest->keys : 0;
    return chest;
}

int MapChest::collectedKeys() const
{
    return UserModel::current().getAllKeysByZone(_zone);
}

void MapChest::createChildren()
{
    _pedestal = addChild(AssetsManager::current().createClipOrEmpty("MapChestSupport", "Rewards"));
    _pedestal->setLooping(false);
    // The stand rests on its last frame; the clip is played from the start when a chest lands on
    // it.
    _pedestal->jumpAndStop(_pedestal->frameCount());
    LayoutManager::position(_pedestal.get(), "MapChest.support");
    _keyCounter = addChild(make<Container>());
    const LayoutParts parts(*_keyCounter, "MapChest");
    _key = parts.image("key", "mapChestKey");
    _txtKeys = parts.text("txtKeys", "");
    DisplayUtil::addTouchAction(*this, {.onRelease = [this](Point) { onTap(); }, .noCanDo = true});
}

void MapChest::showChest()
{
    if (!_pedestal)
        createChildren();
    if (_chest)
        _chest->dispose();
    const std::string no = std::to_string(_chestNo);
    // Index 1 puts the picture above the stand and below the key counter, also when it replaces an
    // earlier one.
    _chest = addChildAt(make<Image>(AssetsManager::current().getTexture("mapChest" + no)), 1);
    LayoutManager::position(_chest.get(), "MapChest.chest" + no);
    AlignUtil::pivotCenter(_chest.get());
}

void MapChest::showKeyCount(int keys)
{
    // The capped number is stored, so surplus keys that land later change nothing: 7 keys for a
    // chest that needs 5 show "5/5".
    _shownKeys = std::min(keys, _neededKeys);
    _txtKeys->setText(std::to_string(_shownKeys) + "/" + std::to_string(_neededKeys));
}

bool MapChest::shouldBeAwarded() const
{
    return isActive() && TreasuresModel::current().shouldBeAwarded(_zone, _chestNo);
}

// Opens the panel while keys are still missing; with enough keys, a tap does nothing here.
void MapChest::onTap() const
{
    if (collectedKeys() < _neededKeys)
        Context::dispatcher().send(OpenPanelEvent::MAP_CHESTS_PANEL);
}

// Replaces the item with `lastAmount` keys. Three keys with no delay start 7 apart and set off
// after 0, 0.2 and 0.4 seconds. If the chest has never been shown or is not on the map, the item
// is disposed at once and `onLanded` is not called.
void MapChest::startItemsFlying(const Ref<DisplayObject>& item, const std::string&, int lastAmount, double delay,
                                const OnLanded& onLanded)
{
    if (!_key || !parent())
        return item->dispose();
    const Rect seen = item->bounds();
    for (int i = 0; i < lastAmount; ++i)
        animateKeyToChest({seen.x + KEY_SPACING * i, seen.y}, item->scaleX(), delay + DELAY_BETWEEN_KEYS * i, onLanded);
    later(KEY_FADE_IN_TIME, [item] { item->dispose(); }); // the first key covers the icon by now
}

void MapChest::animateKeyToChest(Point start, double scale, double delay, const OnLanded& onLanded)
{
    // The key is a child of the chest's parent, so `start` and the target must both be in the
    // parent's coordinates.
    const Ref<Image> key = parent()->addChild(make<Image>(AssetsManager::current().getTexture("mapChestKey")));
    key->setTouchable(false);
    key->setScale(scale);
    key->setPosition(start);
    tweenFrom(*key, KEY_FADE_IN_TIME, {.alpha = 0});
    later(delay, [] { SoundsManager::current().playSound("useBombHelper"); });
    later(delay + TRAIL_START_DELAY, [key] { CometTail::current().makeTail(*key, TRAIL_STAR_CHANCE); });
    later(delay + TRAIL_END_DELAY, [key] { CometTail::current().removeTail(*key); });
    const Point target = AlignUtil::localToLocal(_key.get(), parent(), {});
    AlignUtil::flyPath(*this, *key, target, {.scale = scale, .duration = KEY_FLIGHT_TIME, .delay = delay})
        .then([this, key, onLanded] {
            SoundsManager::current().playSound("collectFlower1");
            key->dispose();
            // Counts up from the shown number, not from the collected one, which includes the keys
            // still in the air.
            showKeyCount(_shownKeys + 1);
            if (onLanded)
                onLanded(false);
        });
}

double MapChest::finishItemsFlying()
{
    setTouchable(true);
    return 0;
}

/// Fades the opened chest out. The stand below it stays for the next chest, and disappears after the zone's last one.
void MapChest::startNextLevel(std::function<void()> then)
{
    // From here on the two chest fields describe the chest to come, while the old picture stays
    // until `showChest` replaces it.
    updateCurrentChest();
    if (isActive()) {
        tween(*_chest, CHEST_FADE_TIME, {.alpha = 0});
        tween(*_keyCounter, CHEST_FADE_TIME, {.alpha = 0});
        // The wait equals the fade, because `dropNextChest` disposes the picture that is fading.
        later(CHEST_FADE_TIME, &MapChest::dropNextChest, std::move(then));
    } else {
        tween(*this, CHEST_FADE_TIME, {.alpha = 0}).then([this, then = std::move(then)] {
            setVisible(false);
            // Restored while hidden, so that the chest is opaque if `update` shows it again.
            setAlpha(1);
            if (then)
                then();
        });
    }
}

void MapChest::dropNextChest(const std::function<void()>& then)
{
    showChest();
    showKeyCount(collectedKeys());
    // The new picture starts opaque, but the counter is the same object as before and needs its
    // alpha back. It stays hidden until the chest has landed.
    _keyCounter->setVisible(false);
    _keyCounter->setAlpha(1);
    SoundsManager::current().playSound("useBombHelper");
    const double height = AlignUtil::STAGE_HEIGHT;
    // The chest already stands at its final place; the tween starts it one stage height above and
    // ends there.
    tweenFrom(*_chest, CHEST_FALL_TIME, {.y = _chest->y() - height}, Ease::cubicIn);
    later(CHEST_FALL_TIME, &MapChest::onChestDropped, then);
}

void MapChest::onChestDropped(const std::function<void()>& then)
{
    SoundsManager& sounds = SoundsManager::current();
    sounds.playSound("useHummer");
    _pedestal->playFrom(1);
    tween(*_chest, CHEST_HOP_TIME,
          {.y = _chest->y() - CHEST_HOP_HEIGHT, .rotation = MathUtil::degreesToRadians(CHEST_HOP_ROTATION)})
        .repeat(1)
        .alternatingDirection();
    // Starts 0.1 seconds into the hop, so the chest is largest at 0.3 seconds and back to its size
    // at 0.5.
    tween(*_chest, CHEST_HOP_TIME, {.scale = CHEST_HOP_SCALE})
        .after(CHEST_HOP_TIME / 2)
        .repeat(1)
        .alternatingDirection()
        .atStart([&sounds] { sounds.playSound("ebound"); });
    // Waits for as long as the stand's clip takes to play once.
    later(_pedestal->frameCount() / _pedestal->frameRate(), [this, then] {
        _keyCounter->setVisible(true);
        // Measured before the tween scales the counter to 0; starting at this point makes it grow
        // out of its middle instead of its origin.
        const Point middle = _keyCounter->bounds().center();
        tweenFrom(*_keyCounter, KEY_COUNTER_GROW_TIME, {.x = middle.x, .y = middle.y, .scale = 0}, Ease::backOut)
            .after(CHEST_HOP_TIME);
        // Counted from the same moment as the tween above: the counter has grown after 0.5
        // seconds, and `then` runs after 1.3.
        later(KEY_COUNTER_GROW_TIME + DELAY_AFTER_CHEST_DROP, [then] {
            if (then)
                then();
        });
    });
}
