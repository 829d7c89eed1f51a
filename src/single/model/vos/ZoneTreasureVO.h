#pragma once

#include "utils/Fields.h"

/// A chest of a zone, and what is in it.
struct ZoneTreasureLevelVO {
    int level = 0; // by which it looks
    int keys = 0;  // from the zone's beginning on
    Value rewards; // lives, coins, helpers

    static void fields(auto&& field)
    {
        field("level", &ZoneTreasureLevelVO::level);
        field("keys", &ZoneTreasureLevelVO::keys);
        field("rewards", &ZoneTreasureLevelVO::rewards);
    }
};

/// The chests that some zones have, one after the other.
struct ZoneTreasureVO {
    std::vector<int> range; // the first and the last zone
    std::vector<ZoneTreasureLevelVO> treasures;

    static void fields(auto&& field)
    {
        field("zoneRange", &ZoneTreasureVO::range);
        field("zoneTreasures", &ZoneTreasureVO::treasures);
    }
};
