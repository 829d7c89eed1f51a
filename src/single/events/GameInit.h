#pragma once

#include <string>

/// The parameters of the game screen.
struct GameInit {
    int level = 0;
    std::string mode = {}; // "normal", "poi", "egl" or "liveOp"; empty for the level's own mode
};
