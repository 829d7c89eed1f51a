#pragma once

/// What the world map is opened with.
struct MapInit {
    int mapNo = 0;
};
