#pragma once

#include "base/Static.h"
#include "utils/Fields.h"

/// Delays in `ChestsPanel`, in seconds. They come from the game data.
struct ChestTiming {
    double autoClaimDelay = 10;   // until the panel claims the items by itself
    double itemDisplayTime = 2.5; // how long an item is shown above its chest
    double itemFlightDelay = 1;   // then, until the item flies to its place in the row below
    int tutorialDelay = 4;
    bool usesDelays = true; // if false, there is no automatic claim, and no delay for the tutorial

    static void fields(auto&& field)
    {
        field("TREASURE_PANEL_CLOSE_TIMEOUT", &ChestTiming::autoClaimDelay);
        field("TREASURE_ITEM_STAY_STILL_AT_TOP_FOR_X_SECONDS", &ChestTiming::itemDisplayTime);
        field("TREASURE_PANEL_FLY_ITEM_TIMEOUT", &ChestTiming::itemFlightDelay);
        field("TREASURE_TUTORIAL_APPEAR_AFTER_X_SECONDS", &ChestTiming::tutorialDelay);
        field("TREASURE_TUTORIAL_TIMEOUT", &ChestTiming::usesDelays);
    }
};

inline Static<ChestTiming> chestTiming;
