#pragma once

/// A place for a tile on the half-cell grid of the board.
struct TilePlace {
    int layer = 0; // 0 is the lowest
    int posX = 0;
    int posY = 0;

    friend bool operator==(const TilePlace&, const TilePlace&) = default;
};
