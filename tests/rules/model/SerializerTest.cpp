/*
 * Checks the mapping from level numbers to zones and the parsing of layouts and pairs from text,
 * where an unusable entry is dropped and the rest is kept.
 */
#include "model/Serializer.h"

#include "model/WorldPlan.h"

#include <gtest/gtest.h>

namespace {

TEST(Serializer, knows_the_zone_of_every_level)
{
    // The numbers lie on both sides of zone borders: 20 is still in zone 1 and 21 already in zone
    // 2. A number without a zone gives 0.
    for (const auto& [level, zone] : {std::pair(1, 1),
                                      {20, 1},
                                      {21, 2},
                                      {300, 15},
                                      {301, 16},
                                      {600, 21},
                                      {601, 22},
                                      {780, 25},
                                      {781, 26},
                                      {1140, 33},
                                      {1141, 34},
                                      {2540, 61},
                                      {30000, 0},
                                      {0, 0}})
        EXPECT_EQ(WorldPlan::zoneOf(level), zone) << level;
}

TEST(Serializer, skips_invalid_positions)
{
    // An empty layer keeps its index, so the tiles after it are in layer 2. In 7.7.7 the surplus
    // third number is ignored.
    const auto layers = Serializer::deserializeLayout("1.1,3.1,1.1||2.2,23.1,-1.4,x.1,5,7.7.7,1.99999999999");
    ASSERT_EQ(layers.size(), 3u);
    EXPECT_EQ(layers[0], (LevelVO::Layer{{0, 1, 1}, {0, 3, 1}})) << "two tiles at the same position must count as one";
    EXPECT_TRUE(layers[1].empty());
    EXPECT_EQ(layers[2], (LevelVO::Layer{{2, 2, 2}, {2, 7, 7}}));
    EXPECT_TRUE(Serializer::deserializeLayout("null").empty());

    // The last field is the symbol and may be empty. One incomplete place, 0.1, drops its whole
    // group.
    const auto pairs = Serializer::deserializePairs("0.1.1-0.3.1-11|0.1.1-0.3.1-1.2.1-1.4.1-|0.1-0.3.1-4");
    ASSERT_EQ(pairs.size(), 2u);
    EXPECT_EQ(pairs[0].symbol, "11");
    EXPECT_TRUE(pairs[0].isPair);
    EXPECT_EQ(pairs[1].places.size(), 4u);
    EXPECT_EQ(pairs[1].symbol, "");
}

} // namespace
