#pragma once

#include "codec/Value.h"

#include <string>
#include <vector>

/// The contents of a reward or of a product: money, lives, a time with unlimited lives, boosters.
struct RewardVO {
    struct Helper {
        std::string name = {};
        int amount = 0;
    };
    int coins = 0;
    int cash = 0; // players get cash only with purchases
    int lives = 0;
    int unlimitedLives = 0; // seconds
    std::vector<Helper> helpers = {};

    /// Reads {"coins": 20, "lives": 900, "helpers": [{"helper": "bomb", "amount": 1}]}, the usual form in game data.
    /// Here "lives" are seconds of unlimited lives. {"amount": 2, "type": "count"} are two lives; products write two
    /// hours of unlimited lives as {"lives": "hour", "interval": 2}. The name of a booster can also be called "name".
    /// {"helper": "bomb"}, a prize of the slot machine, is one booster.
    static RewardVO read(const Value& source);
    /// Reads {"type": "currency", "name": "coins", "amount": 30}, {"type": "helper", "name": "bomb", "amount": 1} or
    /// {"type": "helper", "name": "life", "unlimitedFor": 1800}, the form in ads and live events.
    static RewardVO readEntry(const Value& entry);
    /// Reads a list of them. If it has coins or lives twice, only the last entry counts.
    static RewardVO readEntries(const Value& entries);

    /// Whether the player gets more than coins. Then the reward is shown as a gift box.
    bool hasMoreThanCoins() const { return cash > 0 || lives > 0 || unlimitedLives > 0 || !helpers.empty(); }
};
