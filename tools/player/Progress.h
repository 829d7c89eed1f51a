#pragma once

#include "model/WorldPlan.h"

/// Gives the player of the running game progress without playing.
struct Progress {
    /// Wins all levels up to this one, finds their items, opens the houses and gates before it, and marks the story as
    /// read.
    static void winLevelsUpTo(int levelNo);
    /// Sets the last level that players can reach, as an update with new levels does.
    static void setLastReleasedLevel(int lastLevel = WorldPlan::ALL_WORLDS.back().lastLevel);
};
