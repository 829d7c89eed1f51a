#pragma once

#include <algorithm>
#include <array>
#include <iterator>

/// The table of the worlds, which the content tools read, too.
inline constexpr int WORLDS[] = {
#include "model/worlds.csv"
};

/// What each of the worlds consists of. Where maps, zones and stories begin follows from that.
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
    static constexpr auto ALL = [] {
        constexpr size_t COLUMNS = 7;
        static_assert(std::size(WORLDS) % COLUMNS == 0);
        std::array<World, std::size(WORLDS) / COLUMNS> worlds{};
        const int* row = WORLDS;
        for (World& world : worlds) {
            world = {row[0], row[1], row[2], {row[3], row[4], row[5], row[6]}};
            row += COLUMNS;
        }
        return worlds;
    }();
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
