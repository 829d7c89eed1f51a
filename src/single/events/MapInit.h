#pragma once

/// What the world map is opened with.
struct MapInit {
    int mapNo = 0;          // 0 for where the player goes on
    bool isChanged = false; // it was chosen just now
};
