#pragma once

#include "view/components/KeyIcon.h"

/// One of a gate's keys, in the tooltip of its node.
class SmallUnlockGateItem : public KeyIcon {
public:
    explicit SmallUnlockGateItem(int keyNo);

    int keyNo() const { return _keyNo; }
    void setSolved(bool isSolved);

private:
    const int _keyNo;
};
