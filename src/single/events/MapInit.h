#pragma once

/// The parameters of the map screen.
struct MapInit {
    int mapNo = 0;          // the number of the world; 0 for the world in which the player continues
    bool isChanged = false; // the player has just chosen this map
};
