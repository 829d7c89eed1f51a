#pragma once

#include "model/vos/LevelVO.h"

#include <string>

/// The item with which a victory rewards the player. The level's chests show it afterwards.
struct ChestItem {
    std::string name = {};
    bool isNeeded = false; // by a house of the zone

    /// Chooses it and adds it to the player's items. None when the level has no more to give.
    static ChestItem give(const LevelVO& level);
};
