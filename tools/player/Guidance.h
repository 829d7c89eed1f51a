#pragma once

#include "display/Geometry.h"

#include <string>
#include <vector>

/// What the screen tells a new player to do next: a tutorial, an arrow, a button on an open panel, or tiles that glow.
struct Guidance {
    std::string source = {};              // what shows the next step; "" if nothing does
    std::vector<Point> tapPositions = {}; // positions on the display stage that the player should tap

    static Guidance find();
    /// Returns whether the game waits for the player: no panel is open, and nothing is about to open.
    static bool isWaitingForPlayer();
};
