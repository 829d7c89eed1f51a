#pragma once

#include <algorithm>
#include <array>
#include <iterator>

/// `worlds.csv` has a row for each world. The scripts that create the levels read this file, too.
inline constexpr int WORLD_TABLE[] = {
#include "model/worlds.csv"
};

/// Which levels, zones and story pages belong to each of the worlds.
struct WorldPlan {
    struct VoiceLineCounts { // how many spoken lines the world's guide has for each occasion
        int start, pass, fail, helper;
    };
    struct World {
        int lastLevel;
        int levelsPerZone; // levels in each zone
        int lastStoryPage; // the last page of the world's story; pages are numbered through all worlds
        VoiceLineCounts voiceLineCounts;
    };
    static constexpr auto ALL_WORLDS = [] {
        constexpr size_t COLUMNS = 7;
        static_assert(std::size(WORLD_TABLE) % COLUMNS == 0);
        std::array<World, std::size(WORLD_TABLE) / COLUMNS> worlds{};
        const int* row = WORLD_TABLE;
        for (World& world : worlds) {
            world = {row[0], row[1], row[2], {row[3], row[4], row[5], row[6]}};
            row += COLUMNS;
        }
        return worlds;
    }();
    static constexpr int WORLD_COUNT = static_cast<int>(ALL_WORLDS.size());

    /// The number of the level's world, from 1. Generated levels after the last designed one get `WORLD_COUNT` + 1.
    static constexpr int worldOf(int level)
    {
        return 1 + static_cast<int>(std::ranges::lower_bound(ALL_WORLDS, level, {}, &World::lastLevel) -
                                    ALL_WORLDS.begin());
    }
    static constexpr int levelsBefore(int world) { return world > 1 ? getWorld(world - 1).lastLevel : 0; }
    static constexpr int storyPagesBefore(int world) { return world > 1 ? getWorld(world - 1).lastStoryPage : 0; }
    /// The level's zone, numbered through all worlds from 1; 0 if the level belongs to no zone.
    static constexpr int zoneOf(int level)
    {
        if (level < 1 || worldOf(level) > WORLD_COUNT)
            return 0;
        int zones = 0;
        for (int world = 1; world < worldOf(level); ++world)
            zones += (getWorld(world).lastLevel - levelsBefore(world)) / getWorld(world).levelsPerZone;
        return zones + 1 + (level - 1 - levelsBefore(worldOf(level))) / getWorld(worldOf(level)).levelsPerZone;
    }

    static constexpr const World& getWorld(int world) { return ALL_WORLDS.at(static_cast<size_t>(world - 1)); }
};
