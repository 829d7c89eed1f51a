#pragma once

#include "view/map/NodeToolTip.h"
#include "view/map/SmallUnlockGateItem.h"

/// The tooltip of a gate: all keys that open it. Keys that are not won yet are dark.
class GateToolTip : public NodeToolTip {
public:
    explicit GateToolTip(int lockNo, const DisplayObject* node = nullptr);

    /// Returns null if the key belongs to another gate.
    SmallUnlockGateItem* getKeyById(int keyNo) const;

private:
    const int _lockNo;

    void fillSlotRow(Group& row) override;
};
