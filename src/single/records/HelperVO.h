#pragma once

#include "service/Countdown.h"
#include "utils/Fields.h"

#include <string>
#include <vector>

/// A booster: its price, when it is offered, and how many the player has.
struct HelperVO {
    std::string name;
    std::string type; // where it is offered: one of the `…_TYPE` constants of `HelpersModel`
    int minLevel = 0; // the level from which the player can use it
    int cost = 0;     // the current price, which rises with each purchase in a level
    int realCost = 0; // the price when a level begins
    std::string currency;
    bool allowAsGift = false;
    int amount = 0;
    Countdown giftCooldown; // until the player can accept another one as a gift
    Value params;
    std::vector<std::string> modes; // kinds of levels in which it is offered; empty for all
    bool isAvailable = false;
    int uses = 0;        // purchases (not uses) since the level began
    int usesFromBar = 0; // how many of these were made in the booster bar

    /// How many the booster's tutorial gives to the player.
    int rewardNo() const { return static_cast<int>(params["reward"].integer()); }
    /// Seconds that the booster adds to the level's time.
    int extraTime() const { return static_cast<int>(params["extraTime"].integer()); }

    static void fields(auto&& field)
    {
        field("name", &HelperVO::name);
        field("type", &HelperVO::type);
        field("minLevel", &HelperVO::minLevel);
        field("cost", &HelperVO::cost);
        field("realCost", &HelperVO::realCost);
        field("currency", &HelperVO::currency);
        field("allowAsGift", &HelperVO::allowAsGift);
        field("amount", &HelperVO::amount);
        field("params", &HelperVO::params);
        field("modes", &HelperVO::modes);
        field("isAvailable", &HelperVO::isAvailable);
        field("uses", &HelperVO::uses);
        field("usesFromBar", &HelperVO::usesFromBar);
    }
};
