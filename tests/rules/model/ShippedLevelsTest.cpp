#include "rules/ShippedLevels.h"

namespace {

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

TEST_F(ShippedLevels, every_tile_gets_a_symbol_whatever_the_deal)
{
    for (const auto& [number, level] : levels) {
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

} // namespace
