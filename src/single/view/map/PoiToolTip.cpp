/*
 * Shows what a level's house still needs: one slot per required item, with a padlock over the
 * tooltip while at least one slot is unsolved. An update lets the base class do its part first and
 * then replaces the padlock according to the slots' state. Breaking the padlock puts a clip in its
 * place.
 */
#include "view/map/PoiToolTip.h"

#include "managers/AssetsManager.h"
#include "managers/SoundsManager.h"
#include "model/LevelsModel.h"
#include "ui/LayoutParts.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"

#include <algorithm>

PoiToolTip::PoiToolTip(int levelNo, const DisplayObject* node) : NodeToolTip("PoiToolTip", node), _levelNo(levelNo)
{
    // Virtual calls made while the base constructor runs don't reach this class's overrides yet,
    // so the first update has to start here.
    update(true);
}

void PoiToolTip::fillSlotRow(Group& row)
{
    if (const LevelVO* poi = LevelsModel::current().getLevel(_levelNo))
        for (const RequiredItem& item : poi->requiredItems)
            row.addChild(make<SmallUnlockPoiItem>(item, poi->itemOffset(item.name)));
}

void PoiToolTip::update(bool updateItems)
{
    NodeToolTip::update(updateItems);
    setLockVisible(checkToShowLock());
}

SmallUnlockPoiItem* PoiToolTip::getItemByName(std::string_view name) const
{
    for (const Ref<DisplayObject>& child : itemSlotRow()->children())
        if (auto* item = dynamic_cast<SmallUnlockPoiItem*>(child.get()); item && item->itemName() == name)
            return item;
    return nullptr;
}

bool PoiToolTip::checkToShowLock() const
{
    // An empty row has no unsolved slot and therefore gets no padlock. The cast is unchecked, so
    // the row must hold nothing but `SmallUnlockPoiItem`s.
    return std::ranges::any_of(itemSlotRow()->children(), [](const Ref<DisplayObject>& child) {
        return !static_cast<const SmallUnlockPoiItem&>(*child).solved();
    });
}

void PoiToolTip::setLockVisible(bool isShown)
{
    // The old padlock goes first, so repeated calls with `true` don't stack several of them.
    if (_lock)
        _lock->dispose();
    _lock = nullptr;
    if (!isShown)
        return;
    _lock = LayoutParts(*this, "PoiToolTip").image("lock", "poiLock");
    AlignUtil::center(background(), _lock.get());
}

double PoiToolTip::breakLock()
{
    // `_breakingLock` is weak: it blocks a second start while the clip exists and empties itself
    // afterwards.
    if (!_lock || _breakingLock)
        return 0;
    const auto play = [](const char* sound) { SoundsManager::current().playSound(sound); };
    play("useHummer");
    const Ref<Clip> clip = addChild(AssetsManager::current().createClipOrEmpty("PoiLock", "Common"));
    _breakingLock = clip.get();
    // Must come before `setLockVisible(false)`, which disposes the padlock whose place is copied
    // here.
    clip->setMatrix(_lock->matrix());
    clip->addListener<ClipEvent>(ClipEvent::named("playSound"), *clip,
                                 [play](const ClipEvent&) { play("unlockGate"); });
    DisplayUtil::playAndDispose(*clip);
    setLockVisible(false);
    return clip->frameCount() / clip->frameRate();
}
