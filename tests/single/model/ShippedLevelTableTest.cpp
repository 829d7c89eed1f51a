#include "single/ShippedLevelTable.h"

#include <algorithm>

namespace {

TEST_F(ShippedLevelTable, a_victory_with_the_lowest_score_has_a_star)
{
    for (const auto& [number, level] : levels.levels())
        EXPECT_LE(levels.getLevelThreshold(1, number), level.totalTiles() / 2 * 10) << number;
}

/// A gate opens with the keys of the three houses in its zone, so each house must open before the gate, and the levels
/// of the zone must give all items that it costs.
TEST_F(ShippedLevelTable, the_houses_of_a_zone_can_be_won_before_its_gate)
{
    for (int zone = 1; zone <= levels.getZone(levels.maxLevel()); ++zone) {
        const auto inZone = levels.getLevelsByZone(zone, LevelVO::NORMAL_LEVEL);
        const auto houses = levels.getLevelsByZone(zone, LevelVO::POI_LEVEL);
        EXPECT_EQ(houses.size(), 3u) << zone;
        for (const LevelVO* house : houses) {
            EXPECT_FALSE(house->requiredItems.empty()) << house->number;
            EXPECT_GE(house->maxLevel, std::max(2, inZone.front()->number)) << house->number;
            EXPECT_LE(house->maxLevel, inZone.back()->number) << house->number;
        }
        for (const auto& [item, amount] : levels.getRequiredZoneItems(zone)) {
            const auto givesItem = [&item](const LevelVO* level) {
                return std::ranges::any_of(level->items, [&item](const auto& entry) { return entry[0] == item; });
            };
            EXPECT_LE(amount, std::ranges::count_if(inZone, givesItem)) << item;
        }
    }
}

} // namespace
