#pragma once

#include "events/OpenPanelEvent.h"

/// Test data for the panels of live events: the events of the game's own tables, all running at the same time.
struct ExampleEvents {
    /// Event ids. Each is the id in the table of events plus 1, since 0 means no event.
    static constexpr int FESTIVAL_ID = 1, TRAINING_ID = 4, CAVE_ID = 5, SKY_ID = 6, CART_ID = 7;

    struct Map {
        const char* name;
        int eventId;
        int nextLevel;
    };
    static constexpr Map MAPS[] = {{"cart", CART_ID, 3}, {"festival", FESTIVAL_ID, 7}, {"training", TRAINING_ID, 3},
                                   {"sky", SKY_ID, 3},   {"cave", CAVE_ID, 3},         {"cart2", CART_ID, 7}};

    static void load();
    /// Opens the event for a player who has won all its levels before `level`.
    static void startEvent(int eventId, int level);
    static LiveOpRewardInit chestReward();
};
