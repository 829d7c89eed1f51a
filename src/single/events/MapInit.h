#pragma once

/// What the world map is opened with.
struct MapInit {
    int mapNo = 0;          // 0 for the highest that the player has reached
    bool isChanged = false; // it was chosen just now
};
