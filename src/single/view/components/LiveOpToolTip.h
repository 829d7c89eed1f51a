#pragma once

#include "codec/Value.h"
#include "view/components/RewardToolTip.h"

/// What lies in the chest of an event's level.
class LiveOpToolTip : public RewardToolTip {
public:
    explicit LiveOpToolTip(const Value& rewards);
};
