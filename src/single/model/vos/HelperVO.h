#pragma once

#include "service/Wait.h"
#include "utils/Fields.h"

#include <string>
#include <vector>

/// A booster: what it costs, and how many the player has.
struct HelperVO {
    std::string name;
    std::string type; // see `HelpersModel`
    int minLevel = 0; // that has to be won for it
    int cost = 0;     // now; it rises within a level
    int realCost = 0;
    std::string currency;
    bool allowAsGift = false;
    int amount = 0;
    Wait wait; // until the next one can be accepted as a gift
    Value params;
    std::vector<std::string> modes; // of levels in which it is offered; all when empty
    bool isAvailable = false;
    int uses = 0; // since the price was the usual one
    int usesFromBar = 0;

    /// That a tutorial gives.
    int rewardNo() const { return static_cast<int>(params["reward"].whole()); }
    /// Seconds that it adds.
    int extraTime() const { return static_cast<int>(params["extraTime"].whole()); }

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
