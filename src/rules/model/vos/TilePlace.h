#pragma once

/// The position of a tile on the board's grid. A tile covers two by two cells, so positions are in half tiles.
struct TilePlace {
    int layer = 0; // 0 is the lowest
    int posX = 0;
    int posY = 0;

    friend bool operator==(const TilePlace&, const TilePlace&) = default;
};
