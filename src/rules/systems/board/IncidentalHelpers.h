#pragma once

#include "systems/board/TileGrid.h"

/// Tiles that are boosters, found among the others: each goes by a single tap.
struct IncidentalHelpers {
    /// Makes so many tiles of a fresh deal bombs, and so many magnifying glasses. A tile that is left without a partner
    /// becomes a bomb as well, so that every board can be cleared.
    static void mark(const TileGrid& grid, int bombs, int hints);
};
