/*
 * Feeds small hand-made tables to the levels model and checks what it derives from them: maps,
 * star thresholds, the items of zones and the keys of gates. Each test loads its own rows first
 * and then only queries the model. The fixture makes a new model for each test, so no rows are
 * carried over.
 */
#include "model/LevelsModel.h"

#include <gtest/gtest.h>

namespace {

// The values are read by position, so their order must match what loadLevels expects.
Value levelRow(int number, const char* mode, const Value& params, const char* layout = "", int map = 1)
{
    return Value::list({number, mode, Value::list({40, 70, 95}), params, layout, "", "", "120,340", map});
}

struct LevelsModelTest : testing::Test {
    LevelsModel levels;
};

TEST_F(LevelsModelTest, knows_the_map_of_every_level)
{
    levels.loadLevels(Value::list({levelRow(1341, "normal", {}, "", 10), levelRow(30001, "poi", {}, "", 3)}));
    // Of these levels, only 1341 and 30001 have rows. The maps of the others follow from the
    // number, so 100 is still on map 1 and 101 is already on map 2. For 5000 there is neither a
    // row nor a rule, which gives 0.
    for (const auto& [level, map] : {std::pair(0, 1),
                                     {1, 1},
                                     {100, 1},
                                     {101, 2},
                                     {450, 4},
                                     {451, 5},
                                     {1340, 9},
                                     {1341, 10},
                                     {30001, 3},
                                     {5000, 0}})
        EXPECT_EQ(levels.getMap(level), map) << level;
    EXPECT_FALSE(LevelsModel::isFirstLevelOnMap(1));
    EXPECT_TRUE(LevelsModel::isFirstLevelOnMap(451));
    EXPECT_EQ(levels.worldsNo(), 10);
}

TEST_F(LevelsModelTest, stars_need_40_70_and_100_percent_of_the_score)
{
    levels.loadLevels(Value::list({levelRow(7, "normal", Value::record({{"score", 1234}}))}));
    // Fractions are cut off: 40 percent of 1234 is 493.6 and 70 percent is 863.8. The third star
    // needs the full score, although the row says 95.
    EXPECT_EQ(levels.getLevelThreshold(1, 7), 493);
    EXPECT_EQ(levels.getLevelThreshold(2, 7), 863);
    EXPECT_EQ(levels.getLevelThreshold(3, 7), 1234);
    EXPECT_EQ(levels.getLevelThreshold(3, 8), 0) << "there is no such level";
}

TEST_F(LevelsModelTest, houses_of_a_zone_share_its_items)
{
    const auto poi = [](int number, int level, int order, std::initializer_list<Value> items) {
        return levelRow(number, "poi",
                        Value::record({{"level", level}, {"order", order}, {"requiredItems", Value::list(items)}}),
                        "1.1,3.1");
    };
    levels.loadLevels(Value::list({poi(30001, 1, 1, {Value::list({"shell", 2})}), poi(30002, 1, 2, {}),
                                   poi(30003, 2, 1, {Value::list({"shell", 3}), Value::list({"kite", 1})})}));
    // House 30001 comes earlier in the zone and takes the first 2 shells, so this house starts
    // counting after them.
    EXPECT_EQ(levels.getLevel(30003)->requiredItemsOffset.at("shell"), 2);
    EXPECT_EQ(levels.getRequiredZoneItems(1), (std::map<std::string, int>{{"kite", 1}, {"shell", 5}}));
    // The second shell still belongs to house 30001, which needs 2. The third is the first one for
    // house 30003.
    EXPECT_EQ(levels.getPoiByNotCollectedItem("shell", 2), 30001);
    EXPECT_EQ(levels.getPoiByNotCollectedItem("shell", 3), 30003);
    EXPECT_EQ(levels.getLevelTotalTiles(30001), 4) << "the tiles of both stages count";
    EXPECT_EQ(levels.getLevelsByZone(1, "poi").size(), 2u);
}

TEST_F(LevelsModelTest, the_keys_of_a_gate_are_counted_from_the_previous_gate_on)
{
    const auto gate = [](int number, int level, int keys, int map) {
        return Value::list({number, level, keys, "1,2", "3,4", map});
    };
    levels.loadLocks(Value::list({gate(1, 20, 3, 1), gate(2, 50, 7, 1), gate(3, 100, 12, 2)}));
    const struct {
        // `keysNo` is the difference to the gate before: 7 - 3 = 4 and 12 - 7 = 5, while `keys`
        // stays the total. `minLevel` is the level of the gate before, or 1 for the first gate.
        // `order` begins at 1 again on map 2.
        int minLevel, keysNo, keys, order;
    } expected[] = {{1, 3, 3, 1}, {20, 4, 7, 2}, {50, 5, 12, 1}};
    for (int i = 0; i < 3; ++i) {
        const LockVO* lock = levels.getLock(i + 1);
        EXPECT_EQ(lock->minLevel, expected[i].minLevel);
        EXPECT_EQ(lock->keysNo, expected[i].keysNo);
        EXPECT_EQ(lock->keys, expected[i].keys);
        EXPECT_EQ(lock->order, expected[i].order);
    }
}

} // namespace
