#pragma once

#include "events/OpenPanelEvent.h"

/// Test data for the panels of live events: the events of the game's own tables, all running at the same time.
struct ExampleEvents {
    /// Event ids. Each is the id in the table of events plus 1, since 0 means no event.
    static constexpr int FESTIVAL = 1, JOURNEY = 4, CAVE = 5, SKY = 6, CART = 7;

    struct Map {
        const char* name;
        int event;
        int level; // the next level to play
    };
    static constexpr Map MAPS[] = {{"cart", CART, 3}, {"festival", FESTIVAL, 7}, {"training", JOURNEY, 3},
                                   {"sky", SKY, 3},   {"cave", CAVE, 3},         {"cart2", CART, 7}};

    static void load();
    /// Opens the event for a player who has won all its levels before `level`.
    static void begin(int eventId, int level);
    static LiveOpRewardInit chest();
};
