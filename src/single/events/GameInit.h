#pragma once

#include <string>

/// What the level screen is opened with: a level to be played.
struct GameInit {
    int level = 0;
    std::string mode = {}; // what it counts for; the level's own when none is named
};
