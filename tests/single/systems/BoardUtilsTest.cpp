/*
 * Checks a board's searches, counts and shuffle on tiny layouts whose symbols each test picks
 * itself. `lay` builds the board, `tile` reaches into it by number, and `textOf` and `textsOf`
 * turn found tiles back into numbers, so that a result is compared as one short string such as "6
 * 3 | 5 1 | ". Such a string also fixes the order of the groups and of the tiles in them. `lay`
 * has to come first in a test, because `board` is null until then.
 */
#include "model/Serializer.h"
#include "systems/board/PlainBoard.h"
#include "time/Random.h"

#include <gtest/gtest.h>
#include <memory>

namespace {

/// A board without its deal: each tile gets the symbol that a test gives it.
struct BoardUtilsTest : testing::Test {
    Random random{1};
    std::unique_ptr<PlainBoard> board;

    // `symbols` goes by tile number and may be shorter than the layout, but not longer, since
    // `tile` doesn't check its index.
    void lay(const std::string& layout, const std::vector<std::string>& symbols)
    {
        LevelVO level;
        level.layout = Serializer::deserializeLayout(layout);
        // Without this, the old board would still exist while `make_unique` builds the new one, as
        // the assignment destroys it only afterwards.
        board.reset();
        board = std::make_unique<PlainBoard>(level, LevelVO::Symbols());
        board->initComplete();
        for (size_t i = 0; i < symbols.size(); ++i)
            if (symbols[i] == "gold")
                tile(i).setTask(ITile::Task::GOLD);
            else
                tile(i).setSymbol(symbols[i]);
    }
    ITile& tile(size_t number) const { return *board->grid().getAllTilesByArray()[number]; }

    /// The tiles' numbers in the layout.
    std::string textOf(const TileGrid::Tiles& tiles) const
    {
        const auto all = board->grid().getAllTilesByArray();
        std::string text;
        for (const ITile* tile : tiles)
            text += std::to_string(std::ranges::find(all, tile) - all.begin()) + " ";
        return text;
    }
    template <class Groups>
    std::string textsOf(const Groups& groups) const
    {
        std::string text;
        for (const auto& group : groups)
            text += textOf({group.begin(), group.end()}) + "| ";
        return text;
    }
};

TEST_F(BoardUtilsTest, a_board_has_a_next_move_when_two_free_tiles_match_or_one_goes_alone)
{
    // "51" and "54" match although they differ. "t" and "h" go alone, so there is a next move
    // while the list of pairs stays empty.
    const struct {
        std::vector<std::string> symbols; // of three tiles in a row: the middle one is not free
        bool hasNextMatch;
        const char* pairs;
    } cases[] = {
        {{"11", "12", "11"}, true, "2 0 | "},   {{"11", "11", "12"}, false, ""}, {{"51", "12", "54"}, true, "2 0 | "},
        {{"gold", "", "gold"}, true, "2 0 | "}, {{"gold", "12", ""}, false, ""}, {{"t", "12", "11"}, true, ""},
        {{"12", "12", "h"}, true, ""},          {{"h", "12", "h"}, true, ""},
    };
    for (const auto& [symbols, hasNextMatch, pairs] : cases) {
        lay("0.0,2.0,4.0", symbols);
        EXPECT_EQ(board->hasNextMatch(), hasNextMatch) << symbols[0] << symbols[2];
        EXPECT_EQ(textsOf(board->getSelectablePairs()), pairs) << symbols[0] << symbols[2];
    }
}

TEST_F(BoardUtilsTest, searches_find_what_matches_and_leave_out_what_they_are_told_to)
{
    // Steps of 3 leave gaps between the tiles, so none of them is blocked by a neighbour.
    lay("0.0,3.0,6.0,9.0,12.0,15.0,18.0,21.0", {"11", "gold", "11", "53", "11", "gold", "51", "t"});
    // It keeps its symbol 11, so it still pairs with tile 4 unless `GEMS` leaves it out.
    tile(2).setTask(ITile::Task::GEM);
    const auto all = board->grid().getAllTilesByArray();

    // Three tiles carry 11, so tile 0 stays without a pair here, while the matched groups below
    // hold all three.
    EXPECT_EQ(textsOf(BoardUtils::getAllPairsBy(all)), "6 3 | 5 1 | 4 2 | ");
    EXPECT_EQ(textsOf(BoardUtils::getAllPairsBy(all, BoardUtils::GOLD)), "6 3 | 4 2 | ");
    EXPECT_EQ(textsOf(BoardUtils::getAllMatchedFor(all)), "3 6 | 1 5 | 0 2 4 | ");
    EXPECT_EQ(textsOf(BoardUtils::getAllMatchedFor({&tile(0), &tile(4), &tile(2)}, BoardUtils::GEMS)), "0 4 | ");
    EXPECT_EQ(textOf(BoardUtils::getAllPairFor(tile(0), all, BoardUtils::GEMS)), "0 4 ");
    EXPECT_EQ(textOf(board->getBombTiles(tile(3))), "3 6 ");
    EXPECT_EQ(textOf(board->getAvailableTiles(BoardUtils::GOLD | BoardUtils::TIME)), "0 2 3 4 6 ");
    EXPECT_EQ(textOf(board->getTilesBySpecialType("5")), "3 6 ");
}

TEST_F(BoardUtilsTest, knows_what_lies_on_what)
{
    // Numbers run from the bottom layer up: 0 to 3, then 4 and 5, then 6. Tile 4 covers halves of
    // 0 and 1, tile 5 halves of 1 and 2, so only tile 1 is hidden.
    lay("0.0,2.0,4.0,10.0|1.0,3.0|2.0", {});
    EXPECT_EQ(textOf(board->grid().getStackOfAllTiles(tile(0))), "4 6 ");
    EXPECT_EQ(textOf(board->grid().getStackOfAllTiles(tile(6), TileGrid::DOWN)), "4 5 0 1 2 ");
    EXPECT_EQ(textsOf(board->grid().piles()), "3 | 6 4 5 0 1 2 | ");
    EXPECT_EQ(textOf(board->getAllVisibleTilesByArray()), "0 2 3 4 5 6 ");
    EXPECT_EQ(textOf(board->getLeftRightTopTiles(tile(4))), "");
    EXPECT_FALSE(board->areAllTilesAvailable());
    // `tile` looks the number up again after each removal. Going from high to low keeps the
    // remaining numbers valid even if the array closes its gaps.
    for (const size_t top : {6, 5, 4, 1})
        board->grid().removeTile(tile(top));
    EXPECT_TRUE(board->areAllTilesAvailable());
}

TEST_F(BoardUtilsTest, a_shuffle_changes_all_places_but_leaves_those_of_the_task_to_its_tiles)
{
    lay("0.0,2.0,4.0,6.0,8.0,10.0,12.0,14.0", {"gold", "01", "02", "03", "gold", "05", "06", "07"});
    const TileGrid::Tiles before = board->grid().getAllTilesByArray();
    board->reshuffleTiles();
    const TileGrid& grid = board->grid();
    // The gold tiles began at x = 0 and x = 8, so the only way for both to move within the task's
    // places is to swap.
    EXPECT_EQ(grid.getTile(0, 0, 0), before[4]);
    EXPECT_EQ(grid.getTile(0, 0, 8), before[0]);
    std::set<ITile*> there;
    for (int x = 0; x < 16; x += 2)
        there.insert(grid.getTile(0, 0, x));
    EXPECT_EQ(there, std::set<ITile*>(before.begin(), before.end()));
}

TEST_F(BoardUtilsTest, counts_in_whole_percent)
{
    lay("0.0,3.0,6.0", {});
    // Only the counter changes, the grid keeps its three tiles: 1 of 3 is 33.3 percent, given as
    // 33.
    board->removedTiles = 1;
    EXPECT_EQ(board->completePercent(), 33);
    EXPECT_EQ(board->tilesLeft(), 2);
    lay("", {});
    EXPECT_EQ(board->completePercent(), 0);
}

} // namespace
