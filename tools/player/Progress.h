#pragma once

#include "model/WorldPlan.h"

/// Brings the player of the running game forward without playing.
struct Progress {
    /// All levels up to this one are won, their items found, the houses and gates behind them open, and the
    /// story told.
    static void reach(int levelNo);
    /// Players have got so many levels: all that there are, or fewer.
    static void release(int lastLevel = WorldPlan::ALL.back().lastLevel);
};
