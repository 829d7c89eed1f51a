#pragma once

#include "codec/Value.h"

#include <string>
#include <vector>

/// What a gift holds: coins, lives or some time with as many of them as the player likes, boosters.
struct RewardVO {
    struct Helper {
        std::string name = {};
        int amount = 0;
    };
    int coins = 0;
    int cash = 0;
    int lives = 0;
    int unlimitedLives = 0; // seconds
    std::vector<Helper> helpers = {};

    /// As the tables write it: {"coins": 20, "lives": 900, "helpers": [{"helper": "bomb", "amount": 1}]}. Lives are
    /// seconds unless they say what they are: {"amount": 2, "type": "count"}. A booster may stand under its "name".
    static RewardVO read(const Value& source);
    /// As live events write it: [{"type": "currency", "name": "coins", "amount": 30}, {"type": "helper", "name":
    /// "bomb", "amount": 1}, {"type": "helper", "name": "life", "unlimitedFor": 1800}]. A later thing of a kind takes
    /// the place of the one before; boosters add up.
    static RewardVO readList(const Value& rewards);

    /// It is worth a box.
    bool isGift() const { return cash > 0 || lives > 0 || unlimitedLives > 0 || !helpers.empty(); }
};
