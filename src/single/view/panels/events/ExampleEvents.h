#pragma once

#include "events/OpenPanelEvent.h"

/// Live events for whoever only wants to look at their panels: those that the game's own tables offer, all at once.
struct ExampleEvents {
    /// Their ids in the table, and one more: 0 is none.
    static constexpr int FESTIVAL = 1, JOURNEY = 4, CAVE = 5, SKY = 6, CART = 7;

    struct Map {
        const char* name;
        int event;
        int level; // that is next
    };
    static constexpr Map MAPS[] = {{"cart", CART, 3}, {"festival", FESTIVAL, 7}, {"training", JOURNEY, 3},
                                   {"sky", SKY, 3},   {"cave", CAVE, 3},         {"cart2", CART, 7}};

    static void load();
    /// The player is at this level of the event.
    static void begin(int eventId, int level);
    static LiveOpRewardInit chest();
};
