#pragma once

#include "codec/Value.h"

#include <string>
#include <vector>

/// A reward in the chest of a live event: its icon, and the amount or duration as a text.
struct LiveOpReward {
    enum Kind { COINS, LIVES, ENERGY, BOOSTER };

    Kind kind;
    std::string icon;
    std::string amount;

    /// The rewards in the server's order. Unknown types are left out.
    static std::vector<LiveOpReward> all(const Value& rewards);
};
