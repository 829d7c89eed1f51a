/*
 * Builds boards from short layouts and from a shipped level, and checks which tiles carry a golden
 * or gem mark and how large a task becomes. A layout separates its layers by "|" and gives each
 * tile as posX.posY, so in "0.0|2.0" the second tile has the place 1.2.0. The deal happens while a
 * PlainBoard is built, so tests of random choices build many boards from one level. Later steps
 * work on the finished board through its grid and its tasks.
 */
#include "rules/ShippedLevels.h"
#include "systems/board/PlainBoard.h"
#include "time/Random.h"

#include <algorithm>

namespace {

struct Tasks : ShippedLevels {
    ProgramRun run;
    Random random{1};

    static LevelVO levelWith(const std::string& layout, const TaskVO& task)
    {
        LevelVO level;
        level.layout = Serializer::deserializeLayout(layout);
        level.tasks[task.type] = task;
        return level;
    }
    static std::vector<TilePlace> tilesWithTask(PlainBoard& board, ITile::Task task)
    {
        std::vector<TilePlace> places;
        // The places keep the order of the grid's list, and the tests rely on it when they compare
        // golden[0] and golden[1].
        for (const ITile* tile : board.grid().getAllTilesByArray())
            if (tile->task() == task)
                places.push_back(tile->place);
        return places;
    }
};

TEST_F(Tasks, the_golden_pair_is_at_one_of_the_positions_that_the_designer_chose)
{
    // The params hold two choices separated by "|", and each place in them is layer.posX.posY
    // followed by "-".
    const LevelVO level = levelWith("0.0,2.0,4.0,6.0|2.0,4.0",
                                    {.type = TaskVO::COLLECT_GOLDEN_TASK, .params = "0.0.0-0.6.0-|1.2.0-0.4.0-"});
    std::set<int> seen;
    for (int deal = 0; deal < 20; ++deal) {
        PlainBoard board(level, {}, TaskVO::COLLECT_GOLDEN_TASK);
        const auto golden = tilesWithTask(board, ITile::Task::GOLD);
        ASSERT_EQ(golden.size(), 2u);
        // The first golden tile is on layer 0 in both choices, so the layer of the second one
        // tells which was taken: 0 or 1.
        EXPECT_TRUE(golden[0] == (TilePlace{0, 0, 0}) ? golden[1] == (TilePlace{0, 6, 0})
                                                      : golden[1] == (TilePlace{1, 2, 0}));
        seen.insert(golden[1].layer);
    }
    EXPECT_EQ(seen.size(), 2u) << "both positions must be chosen in some deals";
}

/// A golden tile below its own partner could never become free.
TEST_F(Tasks, random_golden_tiles_are_never_above_each_other)
{
    for (const char* places : {"", "0.0.0-0.9.9-"}) { // there is no tile at the second position
        // Four tiles are stacked at 0.0 and one lies apart at 10.10 on layer 3. Two tiles of the
        // stack would cover each other, so a valid pair must include the separate tile, which
        // comes last in the list.
        LevelVO level = levelWith("0.0|0.0|0.0|0.0,10.10", {.type = TaskVO::COLLECT_GOLDEN_TASK, .params = places});
        for (int deal = 0; deal < 50; ++deal) {
            PlainBoard board(level, {}, TaskVO::COLLECT_GOLDEN_TASK);
            const auto golden = tilesWithTask(board, ITile::Task::GOLD);
            ASSERT_EQ(golden.size(), 2u);
            EXPECT_EQ(golden[1], (TilePlace{3, 10, 10}));
        }
    }
}

TEST_F(Tasks, a_board_with_only_fixed_pairs_has_a_golden_pair)
{
    LevelVO level = levelWith("0.0,2.0,4.0,6.0,9.0", {.type = TaskVO::COLLECT_GOLDEN_TASK});
    // The tile at 9.0 belongs to no pair. The golden tiles must be 0 and 2 or 4 and 6, so a mix
    // such as 0 and 6 fails the check of the distance.
    level.pairs = {{{{0, 0, 0}, {0, 2, 0}}, "11", true}, {{{0, 4, 0}, {0, 6, 0}}, "", true}};
    PlainBoard board(level, {}, TaskVO::COLLECT_GOLDEN_TASK);
    const auto golden = tilesWithTask(board, ITile::Task::GOLD);
    ASSERT_EQ(golden.size(), 2u);
    EXPECT_EQ(golden[1].posX, golden[0].posX + 2);
}

TEST_F(Tasks, gems_keep_their_position_during_the_deal_and_move_with_their_tiles_later)
{
    PlainBoard board(levels.at(50), levels.at(50).suitsDuplicate, TaskVO::COLLECT_GEMS_TASK);
    const auto gems = tilesWithTask(board, ITile::Task::GEM);
    EXPECT_EQ(gems.size(), static_cast<size_t>(levels.at(50).tasks.at(TaskVO::COLLECT_GEMS_TASK).amount));
    const auto shuffle = [&board] {
        TileGrid& grid = board.grid();
        const auto tiles = grid.getAllTilesByArray();
        std::vector<TilePlace> places;
        for (ITile* tile : tiles) {
            places.push_back(tile->place);
            // All tiles leave the grid before the first one returns, so two tiles never claim the
            // same place.
            grid.removeTile(*tile);
        }
        for (size_t i = 0; i < tiles.size(); ++i) {
            // Each tile takes the place five further on in the list, and the last five wrap round
            // to the start.
            tiles[i]->place = places[(i + 5) % tiles.size()];
            grid.addTile(*tiles[i]);
        }
        board.restoreTasks();
    };
    shuffle();
    EXPECT_TRUE(std::ranges::is_permutation(tilesWithTask(board, ITile::Task::GEM), gems));
    // Until this call, restoreTasks puts the gems back at their old places, whichever tiles lie
    // there now. Afterwards the same shuffle must carry them away with their tiles.
    board.initComplete();
    shuffle();
    EXPECT_EQ(tilesWithTask(board, ITile::Task::GEM).size(), gems.size());
    EXPECT_FALSE(std::ranges::is_permutation(tilesWithTask(board, ITile::Task::GEM), gems));
}

TEST_F(Tasks, undo_subtracts_collected_gems)
{
    PlainBoard board(levels.at(50), levels.at(50).suitsDuplicate, TaskVO::COLLECT_GEMS_TASK);
    const TileGrid::Tiles all = board.grid().getAllTilesByArray();
    // Level 50 must deal at least one gem, because the result of the search is used without a
    // check.
    const TileGrid::Tiles gem{*std::ranges::find_if(all, &ITile::hasGem)};
    const TaskControl& task = *board.tasks().taskControls().at(TaskVO::COLLECT_GEMS_TASK);
    const int before = task.remainingAmount();
    board.tasks().checkTasks(gem, true);
    EXPECT_EQ(task.remainingAmount(), before - 1);
    board.tasks().undo(gem);
    EXPECT_EQ(task.remainingAmount(), before);
}

TEST_F(Tasks, the_amount_of_a_task_is_limited_by_the_board)
{
    // The board has four tiles. A wish for 9 gems is cut to 4, -1 becomes 0, an easy deal turns 3
    // into 2, and 0 tiles to collect means all 4.
    const struct {
        const char* type;
        int asked;
        bool isEasy;
        int amount;
    } cases[] = {
        {TaskVO::COLLECT_GOLDEN_TASK, 7, false, 2}, {TaskVO::COLLECT_GEMS_TASK, 3, false, 3},
        {TaskVO::COLLECT_GEMS_TASK, 9, false, 4},   {TaskVO::COLLECT_GEMS_TASK, -1, false, 0},
        {TaskVO::COLLECT_GEMS_TASK, 3, true, 2},    {TaskVO::COLLECT_TILES_TASK, 0, false, 4},
    };
    for (const auto& [type, asked, isEasy, amount] : cases) {
        // The limited amount is written into this shared TaskVO, which is why the test can read it
        // from its own map.
        const AttemptTasks tasks{{type, std::make_shared<TaskVO>(TaskVO{.type = type, .amount = asked})}};
        PlainBoard board(levelWith("0.0,3.0,6.0,9.0", {}), {});
        board.tasks().init(tasks, isEasy);
        board.predictTilesAgain();
        EXPECT_EQ(tasks.at(type)->amount, amount) << type << " " << asked;
    }
}

} // namespace
