#pragma once

#include <algorithm>
#include <array>
#include <iterator>

/// One row for each world. The content tools read the same file.
inline constexpr int WORLDS[] = {
#include "model/worlds.csv"
};

/// Which levels, zones and story pages belong to each of the worlds.
struct WorldPlan {
    struct LineCounts { // how many lines the world's guide has for each occasion
        int start, pass, fail, helper;
    };
    struct World {
        int lastLevel;
        int zoneSize; // levels in each zone
        int lastPage; // the last page of the world's story; pages are numbered through all worlds
        LineCounts lineCounts;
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

    /// The level's world, from 1. Levels behind the last designed level belong to world `COUNT` + 1.
    static constexpr int worldOf(int level)
    {
        return 1 + static_cast<int>(std::ranges::lower_bound(ALL, level, {}, &World::lastLevel) - ALL.begin());
    }
    /// The number of levels in all worlds before this one.
    static constexpr int levelsBefore(int world) { return world > 1 ? of(world - 1).lastLevel : 0; }
    static constexpr int pagesBefore(int world) { return world > 1 ? of(world - 1).lastPage : 0; }
    /// The level's zone, numbered through all worlds from 1; 0 if the level belongs to no zone.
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
