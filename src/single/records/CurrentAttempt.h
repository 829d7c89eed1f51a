#pragma once

#include "records/UserVO.h"

#include <string>

/// What decides how easy or hard a board is dealt.
struct CurrentAttempt {
    /// Modes besides `LevelVO::NORMAL_LEVEL` and `LevelVO::POI_LEVEL`: endless levels and live events.
    static constexpr const char *EGL_MODE = "egl", *LIVE_OP_MODE = "liveOp";

    std::string mode;               // what a victory counts for, see `GameInit`
    int levelNo = 0;                // for a house, the number of its first stage
    int task = 0;                   // the number of the level's task, from 0
    AttemptVO earlierAttempts = {}; // at this task
};
