/*
 * Fills a gate's tooltip with one key for each house that the levels model lists for the gate, and
 * finds such a key again by its number in the slot row.
 */
#include "view/map/GateToolTip.h"

#include "model/LevelsModel.h"
#include "model/UserModel.h"

GateToolTip::GateToolTip(int lockNo, const DisplayObject* node) : NodeToolTip("GateToolTip", node), _lockNo(lockNo)
{
    // Called here because a virtual call inside the base constructor could not reach `fillSlotRow`
    // yet, nor could `_lockNo` be read.
    update(true);
}

void GateToolTip::fillSlotRow(Group& row)
{
    for (const LevelVO* poi : LevelsModel::current().getPoisByLock(_lockNo))
        row.addChild(make<SmallUnlockGateItem>(poi->level))
            ->setSolved(UserModel::current().isLevelFinished(poi->number));
}

SmallUnlockGateItem* GateToolTip::getKeyById(int keyNo) const
{
    for (const Ref<DisplayObject>& child : itemSlotRow()->children())
        if (auto* key = dynamic_cast<SmallUnlockGateItem*>(child.get()); key && key->keyNo() == keyNo)
            return key;
    return nullptr;
}
