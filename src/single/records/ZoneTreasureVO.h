#pragma once

#include "utils/Fields.h"

struct ZoneTreasureLevelVO {
    int level = 0; // decides which picture the treasure has
    int keys = 0;  // items that the player must have got in the zone's levels to open it
    Value rewards; // lives, coins and boosters, see `RewardVO::read`

    static void fields(auto&& field)
    {
        field("level", &ZoneTreasureLevelVO::level);
        field("keys", &ZoneTreasureLevelVO::keys);
        field("rewards", &ZoneTreasureLevelVO::rewards);
    }
};

/// The treasures of each zone in `range`. A zone shows one after the other.
struct ZoneTreasureVO {
    std::vector<int> range; // the first and the last zone
    std::vector<ZoneTreasureLevelVO> treasures;

    static void fields(auto&& field)
    {
        field("zoneRange", &ZoneTreasureVO::range);
        field("zoneTreasures", &ZoneTreasureVO::treasures);
    }
};
