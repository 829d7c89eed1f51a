#include "model/Serializer.h"
#include "systems/board/PlainBoard.h"
#include "systems/board/PredictPairSystem.h"
#include "systems/board/TileSymbols.h"
#include "time/Random.h"

#include <algorithm>
#include <gtest/gtest.h>

namespace {

struct TileGridTest : testing::Test {
    Random random{1};

    static LevelVO levelOf(const std::string& layout)
    {
        LevelVO level;
        level.layout = Serializer::deserializeLayout(layout);
        return level;
    }
};

std::string placesOf(const TileGrid::Tiles& tiles)
{
    std::string text;
    for (const ITile* tile : tiles)
        text += std::to_string(tile->place.layer) + "." + std::to_string(tile->place.posX) + "." +
                std::to_string(tile->place.posY) + " ";
    return text;
}

TEST_F(TileGridTest, a_tile_is_free_if_no_tile_covers_it_and_one_side_is_open)
{
    const struct {
        const char *layout, *free;
    } cases[] = {
        {"0.0,2.0,4.0", "0.0.0 0.4.0 "},
        {"0.0,2.1,4.0", "0.0.0 0.4.0 "},         // a neighbour that is half a tile lower blocks a side
        {"0.0,2.2,4.0", "0.0.0 0.2.2 0.4.0 "},   // a neighbour that is a whole tile lower doesn't block
        {"0.0,3.0,6.0", "0.0.0 0.3.0 0.6.0 "},   // a tile behind a gap doesn't block
        {"4.4|5.5", "1.5.5 "},                   // a tile that covers only a corner blocks the one below
        {"4.4|10.4|4.4", "0.4.4 1.10.4 2.4.4 "}, // a tile two layers higher doesn't block
        {"0.22,2.22,20.22,22.22", "0.0.22 0.2.22 0.20.22 0.22.22 "},
        {"6.8,8.8,10.8,12.8,14.9,6.10,8.10,10.10,12.10|7.9,9.9,11.9", "0.14.9 1.7.9 1.11.9 "},
    };
    for (const auto& [layout, free] : cases) {
        const LevelVO level = levelOf(layout);
        PlainBoard board(level, {});
        EXPECT_EQ(placesOf(board.grid().getSelectableTiles()), free) << layout;
    }
}

TEST_F(TileGridTest, a_tile_is_fully_covered_only_if_no_part_of_it_is_visible)
{
    const LevelVO level = levelOf("4.4,8.4|3.4,5.4,9.4");
    PlainBoard board(level, {});
    TileGrid& grid = board.grid();
    EXPECT_TRUE(grid.isFullCovered(*grid.getTile(0, 4, 4)));
    EXPECT_FALSE(grid.isFullCovered(*grid.getTile(0, 4, 8)));
    grid.removeTile(*grid.getTile(1, 4, 3));
    EXPECT_FALSE(grid.isFullCovered(*grid.getTile(0, 4, 4)));
}

/// After a match, the game only checks these tiles again.
TEST_F(TileGridTest, removing_a_tile_only_frees_surrounding_tiles)
{
    const LevelVO level = levelOf("2.2,4.2,6.2,8.2,2.4,4.4,6.4,8.4|3.2,5.2,7.2,4.4,6.4|4.3,6.3");
    PlainBoard board(level, {});
    TileGrid& grid = board.grid();
    while (grid.countTiles() > 0) {
        const auto before = grid.getSelectableTiles();
        const auto around = grid.getAllSurroundTiles(*before.front());
        grid.removeTile(*before.front());
        for (ITile* free : grid.getSelectableTiles())
            EXPECT_TRUE(std::ranges::count(before, free) || std::ranges::count(around, free)) << placesOf({free});
    }
}

TEST_F(TileGridTest, seasons_match_seasons_and_plants_match_plants)
{
    const struct {
        const char *a, *b;
        bool match;
    } cases[] = {{"11", "11", true}, {"11", "12", false}, {"51", "54", true}, {"61", "62", true}, {"51", "61", false},
                 {"", "11", false},  {"", "", true},      {"h", "h", true},   {"t", "h", false}};
    for (const auto& [a, b, match] : cases)
        EXPECT_EQ(TileSymbols::checkPair(a, b), match) << a << " " << b;
}

TEST_F(TileGridTest, the_best_match_is_the_one_that_frees_most)
{
    const LevelVO level = levelOf("0.0,2.0,4.0,10.0,14.0|2.0");
    PlainBoard board(level, {});
    for (ITile* tile : board.grid().getAllTilesByArray())
        tile->setSymbol(tile->place.posX == 4 ? "12" : "11");
    const auto best = PredictPairSystem::getBestMatchesFor(board.grid(), "11");
    EXPECT_EQ(placesOf(best), "1.2.0 0.0.0 0.10.0 0.14.0 ");
    // 2 for the highest layer, and 0.5 for uncovering a tile that is still blocked on both sides
    EXPECT_EQ(best[0]->usefulValue, 2.5);
    EXPECT_EQ(best[1]->usefulValue, 0.5);
    EXPECT_EQ(best[2]->usefulValue, 0);
}

} // namespace
