#pragma once

#include "model/vos/LevelVO.h"

#include <string>

/// The item that the player gets for a victory. The level's chests show it afterwards.
struct ChestItem {
    std::string name = {};
    bool isNeededForHouse = false; // a house of the zone needs the item

    /// Chooses an item and gives it to the player. The name is empty if the level has no more items.
    static ChestItem giveChestItem(const LevelVO& level);
};
