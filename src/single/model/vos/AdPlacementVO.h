#pragma once

#include "utils/Fields.h"

#include <optional>
#include <string>
#include <vector>

/// An offer to watch a film, and what that brings.
struct AdPlacementVO {
    struct Award {
        std::string name; // "coins", "life" or a booster
        std::string type;
        int amount = 0;
        int unlimitedFor = 0; // seconds without end of lives, instead of an amount

        static void fields(auto&& field)
        {
            field("name", &Award::name);
            field("type", &Award::type);
            field("amount", &Award::amount);
            field("unlimitedFor", &Award::unlimitedFor);
        }
    };

    std::string name;
    std::vector<Award> awards;   // none when the view that offers it gives something itself
    int duration = 0;            // seconds until it is offered again
    bool adshow = false;         // without a film it is given at once
    int minLevel = 0;            // that the player must have won
    std::optional<int> maxCoins; // that he may have: with more of them he pays, and the price is shown instead
    int cooldown = 0;            // seconds until it is offered first
    // Of films between two levels alone:
    double showPercentage = 0;
    int cap = 0; // in one run

    static void fields(auto&& field)
    {
        field("name", &AdPlacementVO::name);
        field("awards", &AdPlacementVO::awards);
        field("duration", &AdPlacementVO::duration);
        field("adshow", &AdPlacementVO::adshow);
        field("minLevel", &AdPlacementVO::minLevel);
        field("maxCoins", &AdPlacementVO::maxCoins);
        field("cooldown", &AdPlacementVO::cooldown);
        field("showPercentage", &AdPlacementVO::showPercentage);
        field("cap", &AdPlacementVO::cap);
    }
};
