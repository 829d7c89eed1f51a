#pragma once

#include "base/Static.h"
#include "utils/Fields.h"

/// How long the chests panel takes over what it shows, in seconds.
struct ChestTiming {
    double claimsAfter = 10; // it claims by itself
    double itemStays = 2.5;  // above its chest
    double itemFlies = 1;    // before it leaves for its place
    int tutorialAfter = 4;
    bool isHurried = true; // the first and the last of these hold

    static void fields(auto&& field)
    {
        field("TREASURE_PANEL_CLOSE_TIMEOUT", &ChestTiming::claimsAfter);
        field("TREASURE_ITEM_STAY_STILL_AT_TOP_FOR_X_SECONDS", &ChestTiming::itemStays);
        field("TREASURE_PANEL_FLY_ITEM_TIMEOUT", &ChestTiming::itemFlies);
        field("TREASURE_TUTORIAL_APPEAR_AFTER_X_SECONDS", &ChestTiming::tutorialAfter);
        field("TREASURE_TUTORIAL_TIMEOUT", &ChestTiming::isHurried);
    }
};

inline Static<ChestTiming> chestTiming;
