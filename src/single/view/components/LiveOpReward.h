#pragma once

#include "codec/Value.h"

#include <string>
#include <vector>

/// How a thing from a chest of a live event is shown: its picture, and how much or how long.
struct LiveOpReward {
    enum Kind { COINS, LIVES, ENERGY, BOOSTER };

    Kind kind;
    std::string icon;
    std::string amount;

    /// In their order; what nobody knows is left out.
    static std::vector<LiveOpReward> all(const Value& rewards);
};
