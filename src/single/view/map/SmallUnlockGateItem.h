/*
 * A key icon that remembers its number and can be marked as solved.
 */
#pragma once

#include "view/components/KeyIcon.h"

class SmallUnlockGateItem : public KeyIcon {
public:
    explicit SmallUnlockGateItem(int keyNo);

    int keyNo() const { return _keyNo; }
    void setSolved(bool isSolved);

private:
    const int _keyNo;
};
