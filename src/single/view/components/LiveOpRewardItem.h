#pragma once

#include "display/Container.h"

struct LiveOpReward;

/// A reward in a row of rewards, on the panels of a live event.
class LiveOpRewardItem : public Container {
public:
    explicit LiveOpRewardItem(const LiveOpReward& reward);
};
