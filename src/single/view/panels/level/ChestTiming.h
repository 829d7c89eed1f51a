#pragma once

#include "base/Static.h"
#include "utils/Fields.h"

/// Delays in `ChestsPanel`, in seconds. They are read from the game data.
struct ChestTiming {
    double autoClaimDelay = 10;   // if nobody touches the panel for this long, it claims the items by itself
    double itemDisplayTime = 2.5; // how long an item is shown above its chest
    double itemFlightDelay = 1;   // how long the item then stays above the chest before it flies into the row below
    int tutorialDelay = 4;        // from the landing of an item until the tutorial about it
    bool usesDelays = true;       // if false, there is no automatic claim, and no delay for the tutorial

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
