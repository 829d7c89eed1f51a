/*
 * Checks rules that the level table must keep so that each level can be dealt, gives a star when
 * won and doesn't block the way to the next zone. The tests go through the levels of the
 * LevelTable fixture, and a failure names the level, zone or item. Two functions count tiles for
 * the first test: those that a list of symbols yields and those with fixed places.
 */
#include "single/LevelTable.h"

#include <algorithm>

namespace {

// Entry i tells how many symbols occur in i + 1 pairs. {4, 1} gives 4 * 2 + 1 * 4 = 12 tiles.
int tilesOf(const LevelVO::Symbols& symbols)
{
    int tiles = 0;
    for (size_t i = 0; i < symbols.size(); ++i)
        tiles += symbols[i] * 2 * (static_cast<int>(i) + 1);
    return tiles;
}

int fixedTiles(const LevelVO& level)
{
    int tiles = 0;
    for (const FixedTiles& fixed : level.pairs)
        tiles += static_cast<int>(fixed.places.size());
    return tiles;
}

TEST_F(LevelTable, every_tile_gets_a_symbol_whatever_the_deal)
{
    for (const auto& [number, level] : levels.levels()) {
        // Fixed tiles aren't dealt from the lists, so a list must yield exactly the remaining
        // number. That number must be even, because symbols come in pairs.
        const int loose = level.totalTiles() - fixedTiles(level);
        EXPECT_EQ(loose % 2, 0) << number;
        std::vector lists{level.tilesDuplicate, level.easyTilesDuplicate};
        if (level.mode == LevelVO::NORMAL)
            lists.insert(lists.end(), {level.goldDuplicate, level.suitsDuplicate, level.easyGoldDuplicate,
                                       level.easySuitsDuplicate});
        for (const auto& list : lists)
            EXPECT_EQ(tilesOf(list), loose) << number;
    }
}

TEST_F(LevelTable, the_slowest_win_has_a_star)
{
    // A pair counts 10 points here: 12 tiles are 6 pairs, so the first star may need at most 60.
    for (const auto& [number, level] : levels.levels())
        EXPECT_LE(levels.getLevelThreshold(1, number), level.totalTiles() / 2 * 10) << number;
}

/// A gate opens with the keys of its zone's three houses, so each must open and be payable before it.
TEST_F(LevelTable, the_houses_of_a_zone_can_be_won_before_its_gate)
{
    for (int zone = 1; zone <= levels.getZone(levels.maxLevel()); ++zone) {
        const auto inZone = levels.getLevelsByZone(zone, LevelVO::NORMAL);
        const auto houses = levels.getLevelsByZone(zone, LevelVO::POI);
        EXPECT_EQ(houses.size(), 3u) << zone;
        for (const LevelVO* house : houses) {
            EXPECT_FALSE(house->requiredItems.empty()) << house->number;
            // The first and last level of the zone are the limits, so inZone must be filled and in
            // ascending order. In a zone from level 1 to 7, a house may open from 2 to 7.
            EXPECT_GE(house->maxLevel, std::max(2, inZone.front()->number)) << house->number;
            EXPECT_LE(house->maxLevel, inZone.back()->number) << house->number;
        }
        for (const auto& [item, amount] : levels.getRequiredZoneItems(zone)) {
            const auto gives = [&item](const LevelVO* level) {
                return std::ranges::any_of(level->items, [&item](const auto& entry) { return entry[0] == item; });
            };
            // A level counts once per item, so the houses may not need more of an item than there
            // are levels in the zone that give it.
            EXPECT_LE(amount, std::ranges::count_if(inZone, gives)) << item;
        }
    }
}

} // namespace
