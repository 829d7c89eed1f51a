/*
 * Checks for each shipped level that its symbol lists fill exactly the tiles that are left after
 * the fixed ones.
 */
#include "rules/ShippedLevels.h"

namespace {

// Entry i counts the symbols that lie on i + 1 pairs, so {1, 2} stands for 1 * 2 + 2 * 4 = 10
// tiles.
int tileCount(const LevelVO::Symbols& symbols)
{
    int tiles = 0;
    for (size_t i = 0; i < symbols.size(); ++i)
        tiles += symbols[i] * 2 * (static_cast<int>(i) + 1);
    return tiles;
}

int fixedTileCount(const LevelVO& level)
{
    int tiles = 0;
    for (const FixedTiles& fixed : level.pairs)
        tiles += static_cast<int>(fixed.places.size());
    return tiles;
}

TEST_F(ShippedLevels, symbols_and_tiles_of_every_level_have_the_same_number)
{
    for (const auto& [number, level] : levels) {
        const int remaining = level.totalTiles() - fixedTileCount(level);
        // Symbols are dealt in pairs, so an odd rest could not be filled.
        EXPECT_EQ(remaining % 2, 0) << number;
        std::vector lists{level.tilesDuplicate, level.easyTilesDuplicate};
        // The gold and suits lists have to fit only in normal levels.
        if (level.mode == LevelVO::NORMAL_LEVEL)
            lists.insert(lists.end(), {level.goldDuplicate, level.suitsDuplicate, level.easyGoldDuplicate,
                                       level.easySuitsDuplicate});
        for (const auto& list : lists)
            EXPECT_EQ(tileCount(list), remaining) << number;
    }
}

} // namespace
