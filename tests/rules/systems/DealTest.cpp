/*
 * Plays dealt boards to their end. PredictPairSystem gives the tiles their symbols and returns a
 * way, a sequence of pairs that removePairs then takes off the same board. The way refers to the
 * tiles of that board, so it is replayed there before anything else changes. What is left
 * afterwards shows whether the prediction was right. The first tests do this with the shipped
 * levels, the last ones with small layouts made for one case.
 */
#include "base/Static.h"
#include "rules/ShippedLevels.h"
#include "systems/board/PlainBoard.h"
#include "systems/board/PredictPairSystem.h"
#include "time/Random.h"

#include <algorithm>

namespace {

struct Deal : ShippedLevels {
    Random random{1};
};

TEST_F(Deal, every_dealt_board_can_be_won)
{
    for (const auto& [number, level] : levels)
        for (int deal = 0; deal < 10; ++deal) {
            // Odd deals use the normal list of symbols and even ones the easy list, so both get
            // five deals.
            PlainBoard board(level, deal % 2 ? level.tilesDuplicate : level.easyTilesDuplicate);
            const auto prediction = PredictPairSystem::predictTiles(board, {4});
            ASSERT_TRUE(prediction.isSuccess) << number;
            ASSERT_TRUE(board.removePairs(prediction.way)) << number;
            ASSERT_EQ(board.grid().countTiles(), 0) << number;
        }
}

TEST_F(Deal, a_board_can_be_dealt_so_that_it_ends_with_a_given_number_of_tiles)
{
    int found = 0, asked = 0;
    for (const auto& [number, level] : levels) {
        if (level.mode != LevelVO::NORMAL_LEVEL)
            continue;
        for (const bool isShuffled : {false, true}) {
            PlainBoard board(level, level.tilesDuplicate);
            const auto prediction = isShuffled ? PredictPairSystem::reshuffleTiles(board, level.attemptRange)
                                               : PredictPairSystem::predictTiles(board, level.attemptRange);
            // Checked before the success of the prediction, because even a deal that missed the
            // intended end must offer a first move.
            ASSERT_TRUE(board.hasNextMatch()) << number;
            ++asked;
            if (!prediction.isSuccess)
                continue;
            ++found;
            ASSERT_TRUE(board.removePairs(prediction.way)) << number;
            EXPECT_GE(board.grid().countTiles(), level.attemptRange[0]) << number;
            EXPECT_LE(board.grid().countTiles(), level.attemptRange[1]) << number;
            // The tiles that remain must be a real dead end, with a count inside the range, both
            // limits included.
            EXPECT_FALSE(board.hasNextMatch()) << number;
        }
    }
    EXPECT_GT(found, asked * 3 / 4); // small boards often have no deal with a dead end of the intended size
}

TEST_F(Deal, the_match_sequence_ends_with_the_golden_pair)
{
    const LevelVO& level = levels.at(50);
    for (int deal = 0; deal < 50; ++deal) {
        PlainBoard board(level, level.goldDuplicate, TaskVO::COLLECT_GOLDEN_TASK);
        const auto [way, isSuccess, closeAttempt, traceInfo] = PredictPairSystem::predictTiles(board, {4});
        ASSERT_TRUE(isSuccess);
        EXPECT_TRUE(way.back()[0]->isGolden() && way.back()[1]->isGolden());
        EXPECT_TRUE(board.removePairs(way));
        // The game may end with tiles left on the board: if 6 remain after the golden pair,
        // closeAttempt must be 10.
        EXPECT_EQ(closeAttempt, 4 + board.grid().countTiles());
    }
}

TEST_F(Deal, each_symbol_is_on_as_many_tiles_as_the_level_defines)
{
    LevelVO level = levels.at(50);
    // Fixes the first two tiles of the lowest layer to symbol 11, so they are subtracted from the
    // tiles to be dealt.
    level.pairs = {{{level.layout[0][0], level.layout[0][1]}, "11", true}};
    level.excludedTiles = {"51", "22"};
    const int rest = level.totalTiles() - 2;
    // Puts as many symbols as possible on four tiles and the rest on two. For 70 tiles this is {1,
    // 17}: 1 * 2 + 17 * 4 = 70.
    PlainBoard board(level, {rest / 2 % 2, rest / 4});

    std::map<std::string, int> tiles;
    // Symbols that start with 6 can differ within one group, so they are counted together.
    for (const ITile* tile : board.grid().getAllTilesByArray())
        ++tiles[tile->symbol().starts_with("6") ? "plants" : tile->symbol()];
    EXPECT_EQ(tiles["11"], 2);
    EXPECT_EQ(std::ranges::count_if(tiles, [](const auto& entry) { return entry.second == 4; }), rest / 4);
    // Excluding 51 rules out 52, 53 and 54 too, while 22 stands for itself. The empty string
    // checks that each tile got a symbol.
    for (const char* excluded : {"", "22", "51", "52", "53", "54"})
        EXPECT_FALSE(tiles.contains(excluded)) << excluded;
}

/// Undo adds new tiles to the board, and boosters replace tiles by ones that a single tap removes. After that, the
/// player shuffles.
TEST_F(Deal, a_changed_board_can_be_won_after_a_shuffle)
{
    LevelVO level;
    level.layout = Serializer::deserializeLayout("0.0,2.0,4.0,6.0,8.0,10.0,0.2,2.2,4.2,6.2,8.2,10.2|2.0,4.0,6.0,8.0");
    const struct {
        const char* what;
        std::vector<std::string> symbols;
    } cases[] = {
        {"two pairs that came back", {"01", "02", "02", "01"}},
        {"one of two bombs was tapped", {"h"}},
        {"two seasons that came back, and one clock", {"51", "52", "t"}},
    };
    for (const auto& [what, symbols] : cases)
        for (int shuffle = 0; shuffle < 20; ++shuffle) {
            // Eight symbols on two tiles each fill the 12 + 4 tiles of the layout.
            PlainBoard board(level, {8});
            auto pairs = PredictPairSystem::predictTiles(board, {}).way;
            // Rounds up, so three symbols need two removed pairs. One of the four places then
            // stays empty.
            pairs.resize((symbols.size() + 1) / 2);
            ASSERT_TRUE(board.removePairs(pairs));
            std::vector<std::unique_ptr<ITile>> restored;
            for (size_t i = 0; i < symbols.size(); ++i) {
                // Tile i returns to the place of one half of pair i / 2, so symbols 0 and 1 take
                // the places of the first pair.
                restored.push_back(std::make_unique<ITile>(pairs[i / 2][i % 2]->place));
                restored[i]->setSymbol(symbols[i]);
                board.grid().addTile(*restored[i]);
            }
            const auto prediction = PredictPairSystem::reshuffleTiles(board, {4});
            ASSERT_TRUE(prediction.isSuccess) << what;
            ASSERT_TRUE(board.removePairs(prediction.way)) << what;
            ASSERT_EQ(board.grid().countTiles(), 0) << what;
        }
}

/// The limit comes from the game data. A stack has only one free tile, so that no attempt can succeed.
TEST_F(Deal, ends_even_if_the_limit_of_attempts_is_0_or_negative)
{
    ProgramRun run;
    LevelVO tower;
    // Four tiles on top of each other, which the list {2} below fills with two pairs.
    for (int layer = 0; layer < 4; ++layer)
        tower.layout.push_back({{layer, 4, 4}});
    for (const int limit : {-1, 0, 1}) {
        PredictPairSystem::MAX_RESHUFFLE_ATTEMPTS = limit;
        PlainBoard board(tower, {2});
        EXPECT_FALSE(PredictPairSystem::predictTiles(board, {4}).isSuccess) << limit;
    }
}

} // namespace
