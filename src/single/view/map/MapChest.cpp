#include "view/map/MapChest.h"

#include "controller/Context.h"
#include "events/OpenPanelEvent.h"
#include "managers/AssetsManager.h"
#include "managers/SoundsManager.h"
#include "model/TreasuresModel.h"
#include "model/UserModel.h"
#include "model/vos/MapVOs.h"
#include "tween/Tween.h"
#include "ui/Parts.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "utils/MathUtil.h"
#include "view/game/elements/CometTail.h"

namespace {

constexpr double FADE = 0.3;
constexpr double KEYS_APART = 7;                                     // distance between the keys of the icon
constexpr double KEY_COMES = 0.1, BETWEEN_KEYS = 0.2, KEY_FLIES = 1; // seconds
// When a key's trail of stars begins and ends, in seconds, and the chance of a star in each frame.
constexpr double TRAIL_BEGINS = 0.2, TRAIL_ENDS = 0.6, TRAIL = 0.25;
constexpr double FALL = 0.7, HOP = 0.2, HOP_HEIGHT = 25, HOP_TURN = 5; // seconds, pixels and degrees
constexpr double GROWN = 1.4, INFO_COMES = 0.3, REST = 1;

} // namespace

MapChest::MapChest(const ChestVO& chest) : _zone(chest.chestNo)
{
    name = "chest" + std::to_string(_zone);
    setPosition(chest.pos);
    setVisible(false);
}

/// The chest stays hidden until the player has won a level, because its pictures are not loaded before.
void MapChest::update(int keysUnderWay)
{
    const UserModel& user = UserModel::current();
    setVisible((user.isZonePassed(_zone) || user.isZoneCurrent(_zone)) && findChest());
    if (!isVisible())
        return;
    showChest();
    countKeys(gathered() - keysUnderWay);
}

bool MapChest::findChest()
{
    const ZoneTreasureLevelVO* chest = TreasuresModel::current().getTreasureByZoneAndKeys(_zone, gathered());
    _level = chest ? chest->level : 0;
    _need = chest ? chest->keys : 0;
    return chest;
}

int MapChest::gathered() const
{
    return UserModel::current().getAllKeysByZone(_zone);
}

void MapChest::build()
{
    _support = addChild(AssetsManager::current().createClip("MapChestSupport", "Rewards"));
    _support->setLooping(false);
    _support->stopAt(_support->frameCount());
    LayoutManager::position(_support.get(), "MapChest.support");
    _info = addChild(make<Container>());
    const Parts parts(*_info, "MapChest");
    _key = parts.image("key", "mapChestKey");
    _txtKeys = parts.text("txtKeys", "");
    DisplayUtil::addTouchAction(*this, {.onRelease = [this](Point) { onTap(); }, .noCanDo = true});
}

void MapChest::showChest()
{
    if (!_support)
        build();
    if (_chest)
        _chest->dispose();
    const std::string no = std::to_string(_level);
    _chest = addChildAt(make<Image>(AssetsManager::current().getTexture("mapChest" + no)), 1);
    LayoutManager::position(_chest.get(), "MapChest.chest" + no);
    AlignUtil::pivotCenter(_chest.get());
}

void MapChest::countKeys(int keys)
{
    _shownKeys = std::min(keys, _need);
    _txtKeys->setText(std::to_string(_shownKeys) + "/" + std::to_string(_need));
}

bool MapChest::shouldBeAwarded() const
{
    return isActive() && TreasuresModel::current().shouldBeAwarded(_zone, _level);
}

void MapChest::onTap() const
{
    if (gathered() < _need)
        Context::dispatcher().send(OpenPanelEvent::MAP_CHESTS_PANEL);
}

// ---- keys

void MapChest::startItemsFlying(const Ref<DisplayObject>& item, const std::string&, int lastAmount, double delay,
                                const OnLanded& onLanded)
{
    if (!_key || !parent())
        return item->dispose();
    const Rect seen = item->bounds();
    for (int i = 0; i < lastAmount; ++i)
        flyKey({seen.x + KEYS_APART * i, seen.y}, item->scaleX(), delay + BETWEEN_KEYS * i, onLanded);
    later(KEY_COMES, [item] { item->dispose(); }); // the first key covers the icon by now
}

void MapChest::flyKey(Point start, double scale, double delay, const OnLanded& onLanded)
{
    const Ref<Image> key = parent()->addChild(make<Image>(AssetsManager::current().getTexture("mapChestKey")));
    key->setTouchable(false);
    key->setScale(scale);
    key->setPosition(start);
    tweenFrom(*key, KEY_COMES, {.alpha = 0});
    later(delay, [] { SoundsManager::current().playSound("useBombHelper"); });
    later(delay + TRAIL_BEGINS, [key] { CometTail::current().makeTail(*key, TRAIL); });
    later(delay + TRAIL_ENDS, [key] { CometTail::current().removeTail(*key); });
    const Point target = AlignUtil::localToLocal(_key.get(), parent(), {});
    AlignUtil::flyPath(*this, *key, target, {.scale = scale, .duration = KEY_FLIES, .delay = delay})
        .then([this, key, onLanded] {
            SoundsManager::current().playSound("collectFlower1");
            key->dispose();
            countKeys(_shownKeys + 1);
            if (onLanded)
                onLanded(false);
        });
}

double MapChest::finishItemsFlying()
{
    setTouchable(true);
    return 0;
}

// ---- the next chest

/// Fades the opened chest out. Its support stays for the next chest; after the last chest of the zone it disappears,
/// too.
void MapChest::startNextLevel(std::function<void()> then)
{
    findChest();
    if (isActive()) {
        tween(*_chest, FADE, {.alpha = 0});
        tween(*_info, FADE, {.alpha = 0});
        later(FADE, &MapChest::dropIn, std::move(then));
    } else {
        tween(*this, FADE, {.alpha = 0}).then([this, then = std::move(then)] {
            setVisible(false);
            setAlpha(1);
            if (then)
                then();
        });
    }
}

void MapChest::dropIn(const std::function<void()>& then)
{
    showChest();
    countKeys(gathered());
    _info->setVisible(false);
    _info->setAlpha(1);
    SoundsManager::current().playSound("useBombHelper");
    const double height = AlignUtil::STAGE_HEIGHT;
    tweenFrom(*_chest, FALL, {.y = _chest->y() - height}, Ease::cubicIn);
    later(FALL, &MapChest::onDropped, then);
}

void MapChest::onDropped(const std::function<void()>& then)
{
    SoundsManager& sounds = SoundsManager::current();
    sounds.playSound("useHummer");
    _support->playFrom(1);
    tween(*_chest, HOP, {.y = _chest->y() - HOP_HEIGHT, .rotation = MathUtil::degreesToRadians(HOP_TURN)})
        .repeat(1)
        .returning();
    tween(*_chest, HOP, {.scale = GROWN}).after(HOP / 2).repeat(1).returning().atStart([&sounds] {
        sounds.playSound("ebound");
    });
    later(_support->frameCount() / _support->frameRate(), [this, then] {
        _info->setVisible(true);
        const Point middle = _info->bounds().center();
        tweenFrom(*_info, INFO_COMES, {.x = middle.x, .y = middle.y, .scale = 0}, Ease::backOut).after(HOP);
        later(INFO_COMES + REST, [then] {
            if (then)
                then();
        });
    });
}
