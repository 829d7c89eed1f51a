#pragma once

#include <algorithm>
#include <array>

/// What each of the worlds consists of. Where maps, zones and stories begin follows from this table.
struct WorldPlan {
    struct Lines {
        int start, pass, fail, helper;
    };
    struct World {
        int lastLevel;
        int zoneSize; // levels of each zone
        int lastPage; // of the story
        Lines lines;  // that its guide speaks
    };
    static constexpr std::array<World, 15> ALL{{
        {100, 20, 7, {3, 3, 4, 3}},
        {200, 20, 14, {3, 3, 3, 3}},
        {300, 20, 21, {2, 2, 2, 2}},
        {450, 50, 26, {3, 3, 2, 3}},
        {600, 50, 31, {5, 4, 5, 3}},
        {780, 45, 37, {2, 3, 6, 3}},
        {960, 45, 43, {3, 3, 4, 3}},
        {1140, 45, 49, {3, 3, 4, 3}},
        {1340, 50, 55, {2, 2, 2, 2}},
        {1540, 50, 61, {3, 3, 3, 3}},
        {1740, 50, 67, {2, 2, 2, 2}},
        {1940, 50, 73, {3, 3, 3, 3}},
        {2140, 50, 79, {3, 3, 3, 3}},
        {2340, 50, 85, {3, 3, 4, 3}},
        {2540, 50, 91, {5, 4, 5, 3}},
    }};
    static constexpr int COUNT = static_cast<int>(ALL.size());

    /// From 1; behind the last level another world begins.
    static constexpr int worldOf(int level)
    {
        return 1 + static_cast<int>(std::ranges::lower_bound(ALL, level, {}, &World::lastLevel) - ALL.begin());
    }
    /// The last level of all worlds before this one.
    static constexpr int levelsBefore(int world) { return world > 1 ? of(world - 1).lastLevel : 0; }
    static constexpr int pagesBefore(int world) { return world > 1 ? of(world - 1).lastPage : 0; }
    /// Zones are numbered through all worlds, from 1; 0 for a level that belongs to none.
    static constexpr int zoneOf(int level)
    {
        if (level < 1 || worldOf(level) > COUNT)
            return 0;
        int zones = 0;
        for (int world = 1; world < worldOf(level); ++world)
            zones += (of(world).lastLevel - levelsBefore(world)) / of(world).zoneSize;
        return zones + 1 + (level - 1 - levelsBefore(worldOf(level))) / of(worldOf(level)).zoneSize;
    }

    static constexpr const World& of(int world) { return ALL.at(static_cast<size_t>(world - 1)); }
};
