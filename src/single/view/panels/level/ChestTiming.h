#pragma once

#include "base/Static.h"
#include "utils/Fields.h"

/// Delays in `ChestsPanel`, in seconds. They come from the game data.
struct ChestTiming {
    double claimsAfter = 10; // until the panel claims the items by itself
    double itemStays = 2.5;  // how long an item is shown above its chest
    double itemFlies = 1;    // then, until the item flies to its place in the row below
    int tutorialAfter = 4;
    bool isHurried = true; // if false, there is no automatic claim, and no delay for the tutorial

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
