#pragma once

#include "display/Geometry.h"

#include <string>
#include <vector>

/// What tells a player what to do next, as somebody sees it who has never played: a hint, an arrow, a button on an open
/// panel, a pair of tiles that glows.
struct Guidance {
    std::string from = {};        // none when nothing on the screen tells it
    std::vector<Point> taps = {}; // that it asks for

    static Guidance look();
    /// The game waits for the player: nothing is on its way to him.
    static bool isPlayersTurn();
};
