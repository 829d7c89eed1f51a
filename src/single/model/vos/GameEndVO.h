#pragma once

#include <string>

/// A level that has just ended.
struct GameEndVO {
    int levelNo = 0;
    std::string mode = {}; // "normal", "poi", "egl" or "liveOp"
    std::string ending = {};
    bool completed = false;
    bool isLastLevel = false; // of a set or an event
    bool showChestPanel = false;
    bool showFlyingItemsPanel = false;
};
