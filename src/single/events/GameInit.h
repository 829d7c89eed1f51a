#pragma once

#include <string>

/// The parameters of the game screen.
struct GameInit {
    int level = 0;
    /// What a victory counts for: "normal" (the way through the worlds), "poi" (a house), "egl" (a set of endless
    /// levels) or "liveOp" (a live event). If empty, the level's own mode is used.
    std::string mode = {};
};
