#pragma once

#include "codec/Value.h"
#include "view/components/RewardToolTip.h"

/// Shows what the chest of a live event's level contains.
class LiveOpToolTip : public RewardToolTip {
public:
    explicit LiveOpToolTip(const Value& rewards);
};
