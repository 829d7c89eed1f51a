#pragma once

#include "display/Container.h"

struct LiveOpReward;

/// A reward in the row of an event's panel.
class LiveOpRewardItem : public Container {
public:
    explicit LiveOpRewardItem(const LiveOpReward& reward);
};
