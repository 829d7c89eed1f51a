/*
 * Tests the searches, hints, shuffles and moves of PlainBoard, its grid and BoardUtils on small
 * boards written as text. Most tests call createBoard, which builds a board from a layout and then
 * overwrites the symbols by index. The same index, a tile's position in getAllTilesByArray, is
 * used by tile to pick a tile and by numbersOf to print the results, so an expected "2 0 | " is
 * one group with tiles 2 and 0. Removing a tile shifts the indexes after it, which is why tests
 * remove the highest index first.
 */
#include "model/Serializer.h"
#include "systems/board/PlainBoard.h"
#include "time/Random.h"

#include <functional>
#include <gtest/gtest.h>
#include <map>
#include <memory>
#include <set>

namespace {

/// A board on which a test chooses the symbol of each tile.
struct BoardUtilsTest : testing::Test {
    Random random{1};
    std::unique_ptr<PlainBoard> board;

    // The list of symbols may be shorter than the layout, and the remaining tiles then stay as
    // initComplete left them. It must not be longer, because each entry is used as a tile index.
    // The word "gold" sets a task instead of a symbol.
    void createBoard(const std::string& layout, const std::vector<std::string>& symbols)
    {
        LevelVO level;
        level.layout = Serializer::deserializeLayout(layout);
        // Destroys the old board first. The assignment alone would construct the new board while
        // the old one still exists.
        board.reset();
        board = std::make_unique<PlainBoard>(level, LevelVO::Symbols());
        board->initComplete();
        for (size_t i = 0; i < symbols.size(); ++i)
            if (symbols[i] == "gold")
                tile(i).setTask(ITile::Task::GOLD);
            else
                tile(i).setSymbol(symbols[i]);
    }
    // The array is fetched again on each call, so a number means the current position and not the
    // one in the original layout.
    ITile& tile(size_t number) const { return *board->grid().getAllTilesByArray()[number]; }

    /// The indexes of the tiles in the layout.
    std::string numbersOf(const TileGrid::Tiles& tiles) const
    {
        // A tile that is no longer on the board is not found and prints as the number of tiles,
        // which is no valid index.
        const auto all = board->grid().getAllTilesByArray();
        std::string text;
        for (const ITile* tile : tiles)
            text += std::to_string(std::ranges::find(all, tile) - all.begin()) + " ";
        return text;
    }
    template <class Groups>
    std::string groupsToText(const Groups& groups) const
    {
        std::string text;
        for (const auto& group : groups)
            text += numbersOf({group.begin(), group.end()}) + "| ";
        return text;
    }
};

TEST_F(BoardUtilsTest, has_a_next_match_if_two_free_tiles_match_or_a_single_tap_removes_one)
{
    // Symbols 51 and 54 match although they differ. A single "t" or "h" is enough for a next
    // match, but it is not listed as a pair. In the second case the two equal tiles do not count,
    // because the middle one is blocked.
    const struct {
        std::vector<std::string> symbols; // of three tiles side by side; the middle one is not free
        bool hasNextMatch;
        const char* pairs;
    } cases[] = {
        {{"11", "12", "11"}, true, "2 0 | "},   {{"11", "11", "12"}, false, ""}, {{"51", "12", "54"}, true, "2 0 | "},
        {{"gold", "", "gold"}, true, "2 0 | "}, {{"gold", "12", ""}, false, ""}, {{"t", "12", "11"}, true, ""},
        {{"12", "12", "h"}, true, ""},          {{"h", "12", "h"}, true, ""},
    };
    for (const auto& [symbols, hasNextMatch, pairs] : cases) {
        createBoard("0.0,2.0,4.0", symbols);
        EXPECT_EQ(board->hasNextMatch(), hasNextMatch) << symbols[0] << symbols[2];
        EXPECT_EQ(groupsToText(board->getSelectablePairs()), pairs) << symbols[0] << symbols[2];
    }
}

TEST_F(BoardUtilsTest, searches_find_matching_tiles_except_the_ignored_ones)
{
    createBoard("0.0,3.0,6.0,9.0,12.0,15.0,18.0,21.0", {"11", "gold", "11", "53", "11", "gold", "51", "t"});
    // The tile keeps its symbol 11, so it still matches tiles 0 and 4 unless gems are ignored.
    tile(2).setTask(ITile::Task::GEM);
    const auto all = board->grid().getAllTilesByArray();

    // Three tiles show 11, so one pair is formed and tile 0 is left over. getAllMatchedFor below
    // puts all three into one group instead.
    EXPECT_EQ(groupsToText(BoardUtils::getAllPairsBy(all)), "6 3 | 5 1 | 4 2 | ");
    EXPECT_EQ(groupsToText(BoardUtils::getAllPairsBy(all, BoardUtils::GOLD)), "6 3 | 4 2 | ");
    EXPECT_EQ(groupsToText(BoardUtils::getAllMatchedFor(all)), "3 6 | 1 5 | 0 2 4 | ");
    EXPECT_EQ(groupsToText(BoardUtils::getAllMatchedFor({&tile(0), &tile(4), &tile(2)}, BoardUtils::GEMS)), "0 4 | ");
    // The result contains the tile that was asked for, here tile 0.
    EXPECT_EQ(numbersOf(BoardUtils::getAllPairFor(tile(0), all, BoardUtils::GEMS)), "0 4 ");
    EXPECT_EQ(numbersOf(board->getBombTiles(tile(3))), "3 6 ");
    EXPECT_EQ(numbersOf(board->getAvailableTiles(BoardUtils::GOLD | BoardUtils::TIME)), "0 2 3 4 6 ");
    EXPECT_EQ(numbersOf(board->getTilesBySpecialType("5")), "3 6 ");
}

TEST_F(BoardUtilsTest, finds_the_tiles_above_and_below_a_tile)
{
    // A tile is two units wide, so tile 4 at x = 1 lies on tiles 0 and 1, tile 5 at x = 3 lies on
    // tiles 1 and 2, and tile 6 lies on both 4 and 5. Together, 4 and 5 hide tile 1 completely.
    // Tile 3 stands apart and forms its own pile.
    createBoard("0.0,2.0,4.0,10.0|1.0,3.0|2.0", {});
    EXPECT_EQ(numbersOf(board->grid().getStackOfAllTiles(tile(0))), "4 6 ");
    EXPECT_EQ(numbersOf(board->grid().getStackOfAllTiles(tile(6), TileGrid::DOWN)), "4 5 0 1 2 ");
    EXPECT_EQ(groupsToText(board->grid().piles()), "3 | 6 4 5 0 1 2 | ");
    EXPECT_EQ(numbersOf(board->getAllVisibleTilesByArray()), "0 2 3 4 5 6 ");
    EXPECT_EQ(numbersOf(board->getLeftRightTopTiles(tile(4))), "");
    EXPECT_FALSE(board->areAllTilesAvailable());
    // Tile 1 has to go as well, since it is wedged between its neighbours 0 and 2. The descending
    // order keeps the remaining indexes valid.
    for (const size_t top : {6, 5, 4, 1})
        board->grid().removeTile(tile(top));
    EXPECT_TRUE(board->areAllTilesAvailable());
}

TEST_F(BoardUtilsTest, a_shuffle_moves_task_tiles_only_to_positions_of_task_tiles)
{
    createBoard("0.0,2.0,4.0,6.0,8.0,10.0,12.0,14.0", {"gold", "01", "02", "03", "gold", "05", "06", "07"});
    const TileGrid::Tiles before = board->grid().getAllTilesByArray();
    board->reshuffleTiles();
    const TileGrid& grid = board->grid();
    // There are only two places with task tiles, x = 0 and x = 8, so the golden tiles can do no
    // more than swap.
    EXPECT_EQ(grid.getTile(0, 0, 0), before[4]);
    EXPECT_EQ(grid.getTile(0, 0, 8), before[0]);
    // Compares the tiles themselves, so a tile that was lost or placed twice would show up.
    std::set<ITile*> there;
    for (int x = 0; x < 16; x += 2)
        there.insert(grid.getTile(0, 0, x));
    EXPECT_EQ(there, std::set<ITile*>(before.begin(), before.end()));
}

TEST_F(BoardUtilsTest, divides_a_single_pile_into_stacks_side_by_side)
{
    std::string pyramid; // each layer is half a tile smaller on every side, so that the top tile blocks all others
    // The layers start at 0.0, 1.1 and so on up to 4.4, and hold 25 + 16 + 9 + 4 + 1 = 55 tiles.
    for (int size = 5; size > 0; --size) {
        pyramid += pyramid.empty() ? "" : "|";
        for (int i = 0; i < size * size; ++i)
            pyramid += (i ? "," : "") + std::to_string(5 - size + i % size * 2) + "." +
                       std::to_string(5 - size + i / size * 2);
    }
    // The heights add up to the tiles of the layout: six tiles become 3 + 3, five become 3 + 2,
    // and the pyramid becomes 14 + 14 + 14 + 13 = 55. The second stack can be on either side of
    // the first: at x = 6 next to 4, but at x = 12 next to 14.
    const struct {
        std::string layout;
        std::vector<std::pair<TilePlace, int>> stacks; // position and height of each stack
    } cases[] = {
        {"3.4|3.4|3.4|3.4|3.4|3.4", {{{0, 4, 4}, 3}, {{0, 6, 4}, 3}}},
        {"16.4|16.4|16.4|16.4|16.4", {{{0, 14, 4}, 3}, {{0, 12, 4}, 2}}},
        {"3.4", {{{0, 4, 4}, 1}}},
        {pyramid, {{{0, 4, 4}, 14}, {{0, 6, 4}, 14}, {{0, 8, 4}, 14}, {{0, 10, 4}, 13}}},
    };
    for (const auto& [layout, stacks] : cases) {
        createBoard(layout, {});
        ASSERT_EQ(board->grid().piles().size(), 1u) << layout;
        board->dividePileIntoStacks();
        int tiles = 0;
        for (const auto& [place, height] : stacks) {
            // The top place must be filled and the one above it empty. The sum of the heights then
            // shows that no tile is left anywhere else.
            EXPECT_NE(board->grid().getTile(height - 1, place.posY, place.posX), nullptr) << layout;
            EXPECT_EQ(board->grid().getTile(height, place.posY, place.posX), nullptr) << layout;
            tiles += height;
        }
        EXPECT_EQ(board->grid().countTiles(), tiles) << layout;
    }
}

TEST_F(BoardUtilsTest, tiles_fall_until_there_is_a_tile_below_them)
{
    createBoard("0.0|9.9|9.9|1.1,5.5", {});
    // Both tiles start in layer 3. References are taken before the fall, so the checks do not
    // depend on the order of the array afterwards. The tile at 1.1 overlaps the one at 0.0 and
    // stops in layer 1, while nothing is below 5.5.
    ITile &held = tile(3), &free = tile(4);
    board->makeDropTopTiles();
    EXPECT_EQ(held.place, (TilePlace{1, 1, 1}));
    EXPECT_EQ(free.place, (TilePlace{0, 5, 5}));
    // The two tiles at 9.9 fall together from layers 1 and 2 to 0 and 1. The place stored in the
    // tile has to agree with its position in the grid.
    EXPECT_EQ(board->grid().getTile(1, 9, 9)->place, (TilePlace{1, 9, 9}));
}

/// A tile without a partner would make it impossible to clear the board.
TEST_F(BoardUtilsTest, every_tile_has_a_partner_if_the_board_contains_boosters)
{
    for (const int bombs : {0, 1, 2})
        for (const int hints : {0, 1, 3}) {
            LevelVO level;
            level.incidentalBombs = bombs;
            level.incidentalHints = hints;
            // Eleven tiles, although the symbols below cover only 2 + 2 * 4 = 10.
            level.layout = Serializer::deserializeLayout("0.0,2.0,4.0,6.0,8.0,10.0,12.0,14.0,16.0,18.0,20.0");
            board = nullptr;
            board = std::make_unique<PlainBoard>(level, LevelVO::Symbols{1, 2});
            board->initComplete();
            std::map<std::string, int> kinds;
            for (const ITile* tile : board->grid().getAllTilesByArray())
                ++kinds[tile->isHelper() ? tile->helper() : tile->symbol().substr(0, 1) + "x"];
            EXPECT_EQ(kinds[ITile::INCIDENTAL_HINT], hints);
            // Only a lower bound: with no boosters requested, eleven tiles cannot all be paired,
            // so at least one must be removable by a single tap.
            EXPECT_GE(kinds[ITile::INCIDENTAL_BOMB], bombs);
            for (const ITile* tile : board->grid().getAllTilesByArray())
                if (!tile->isSingleTapTile())
                    EXPECT_EQ(BoardUtils::getAllPairFor(*tile, board->grid().getAllTilesByArray()).size() % 2, 0u);
        }
}

TEST_F(BoardUtilsTest, a_hint_shows_a_new_pair_and_the_golden_pair_last)
{
    createBoard("0.0,3.0,6.0,9.0,12.0,15.0", {"11", "gold", "12", "11", "gold", "12"});
    std::set<std::string> shown;
    // The choice can differ between calls, so the pairs are collected over many of them. Naming
    // "11" as the last hint must exclude that pair each time.
    for (int i = 0; i < 30; ++i) {
        EXPECT_EQ(numbersOf(board->findHintTiles("11")), "2 5 ");
        shown.insert(numbersOf(board->findHintTiles({})));
    }
    EXPECT_EQ(shown, (std::set<std::string>{"0 3 ", "2 5 "}));
    for (const size_t removed : {5, 2})
        board->grid().removeTile(tile(removed));
    // After the removal, the golden tiles have moved from indexes 1 and 4 to 1 and 3.
    EXPECT_EQ(numbersOf(board->findHintTiles("11")), "1 3 "); // the golden pair, since the last hint showed "11"
    for (const size_t removed : {3, 1})
        board->grid().removeTile(tile(removed));
    // the symbol of the last hint again, because no other is left
    EXPECT_EQ(numbersOf(board->findHintTiles("11")), "0 1 ");
    board->grid().removeTile(tile(0));
    EXPECT_TRUE(board->findHintTiles({}).empty());
}

TEST_F(BoardUtilsTest, a_hint_shows_pairs_before_tiles_that_a_single_tap_removes)
{
    createBoard("0.0,3.0,6.0,9.0,12.0,15.0", {"11", "12", "12", "13", "13", "11"});
    for (const size_t clock : {1, 2})
        tile(clock).convertToTimeTile();
    for (const size_t bomb : {3, 4})
        tile(bomb).setHelper(ITile::INCIDENTAL_BOMB);
    // The pair is shown even though the last hint had the same symbol, because clocks and bombs
    // rank behind any pair.
    for (int i = 0; i < 10; ++i)
        EXPECT_EQ(numbersOf(board->findHintTiles("11")), "0 5 ");
}

TEST_F(BoardUtilsTest, a_hint_shows_single_tap_tiles_if_no_pair_is_left)
{
    const std::function<void(ITile&)> changes[] = {[](ITile& tile) { tile.convertToTimeTile(); },
                                                   [](ITile& tile) { tile.setHelper(ITile::INCIDENTAL_BOMB); }};
    for (const auto& change : changes) {
        createBoard("0.0,3.0,6.0", {"11", "12", "13"});
        // Three different symbols give no hint, so the tile found below is due to the change
        // alone.
        EXPECT_EQ(numbersOf(board->findHintTiles({})), "");
        change(tile(1));
        EXPECT_EQ(numbersOf(board->findHintTiles({})), "1 ");
        EXPECT_EQ(numbersOf(board->findHintTiles("11")), "1 ");
    }
}

TEST_F(BoardUtilsTest, completePercent_is_an_integer)
{
    createBoard("0.0,3.0,6.0", {});
    // Only the counter is set and no tile is taken away, so the results come from 1 of 3 tiles: 33
    // percent, with 2 left.
    board->removedTiles = 1;
    EXPECT_EQ(board->completePercent(), 33);
    EXPECT_EQ(board->tilesLeft(), 2);
    // An empty board must give 0 instead of dividing by its number of tiles.
    createBoard("", {});
    EXPECT_EQ(board->completePercent(), 0);
}

} // namespace
