#pragma once

#include "utils/Fields.h"

#include <optional>
#include <string>
#include <vector>

/// An ad placement: an occasion on which the player can watch an ad (a video), and the reward for that.
struct AdPlacementVO {
    std::string name;
    Value awards;                // see `RewardVO::readEntry`; empty if the view that offers the ad gives its own reward
    int duration = 0;            // seconds after a reward until the ad is offered again
    bool adshow = false;         // if false, the reward is given without an ad
    int minLevel = 0;            // the player must have won this level
    std::optional<int> maxCoins; // players with more coins see a price instead of the ad
    int cooldown = 0;            // seconds after each sign-in until the ad is offered
    // ---- only for the interstitial ad between levels
    double showPercentage = 0; // chance to show an ad after a level
    int cap = 0;               // ads at most until the game is closed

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
