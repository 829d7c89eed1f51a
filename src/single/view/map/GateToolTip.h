#pragma once

#include "view/map/NodeToolTip.h"
#include "view/map/SmallUnlockGateItem.h"

/// The keys that open a gate; those not yet won are dark.
class GateToolTip : public NodeToolTip {
public:
    explicit GateToolTip(int lockNo, const DisplayObject* node = nullptr);

    /// None when it belongs to another gate.
    SmallUnlockGateItem* getKeyById(int keyNo) const;

private:
    const int _lockNo;

    void fill(Group& row) override;
};
