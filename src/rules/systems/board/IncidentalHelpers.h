#pragma once

#include "systems/board/TileGrid.h"

/// Puts boosters on a board as tiles. The player uses each by a single tap.
struct IncidentalHelpers {
    /// Turns tiles of a new deal into `bombs` bombs and `hints` magnifying glasses. A tile that no longer has a
    /// matching tile becomes a bomb as well, so that the board can be cleared.
    static void placeHelpers(const TileGrid& grid, int bombs, int hints);
};
