/*
 * Checks on level 50 of the shipped table which task the game model chooses for a chest number,
 * and which counts of equal symbols belong to it. The model fills its tasks first, and a board
 * then takes them over through its own init. The first test makes sure that a board stays
 * independent of the model after that step, the second walks through the three chests.
 */
#include "model/GameModel.h"
#include "model/ItemsModel.h"
#include "model/attempt/PredictionLevelSystem.h"
#include "single/ShippedLevelTable.h"
#include "systems/board/PlainBoard.h"
#include "time/Random.h"

#include <algorithm>
#include <limits>

namespace {

/// Tasks that a player has to do on a board, such as collecting gems.
struct LevelTasks : ShippedLevelTable {
    ProgramRun run;
    Random random{1};
};

TEST_F(LevelTasks, a_board_keeps_its_tasks_when_the_model_chooses_others)
{
    EventSender dispatcher;
    GameModel game(dispatcher);
    game.setTasksForLevel(50, 0);
    PlainBoard board(*levels.getLevel(50), levels.getLevel(50)->goldDuplicate);
    board.tasks().init(game.tasks);
    // Chest 0 asks for gold and chest 1 for gems. A board that read the model's tasks again would
    // have no gold tiles left to count below.
    game.setTasksForLevel(50, 1);
    board.predictTilesAgain();
    EXPECT_EQ(std::ranges::count(board.grid().getAllTilesByArray(), ITile::Task::GOLD, &ITile::task), 2);
}

/// Each chest also has its own numbers of tiles with the same symbol.
TEST_F(LevelTasks, each_chest_of_a_level_has_its_own_task)
{
    EventSender dispatcher;
    const ItemsModel items(dispatcher);
    GameModel game(dispatcher);
    const LevelVO& level = *levels.getLevel(50);
    const struct {
        int chests;
        const char* task;
        const LevelVO::Symbols &symbols, &easy;
    } cases[] = {
        {0, TaskVO::COLLECT_GOLDEN_TASK, level.goldDuplicate, level.easyGoldDuplicate},
        {1, TaskVO::COLLECT_GEMS_TASK, level.suitsDuplicate, level.easySuitsDuplicate},
        {2, TaskVO::COLLECT_TILES_TASK, level.tilesDuplicate, level.easyTilesDuplicate},
    };
    for (const auto& [chests, task, symbols, easy] : cases) {
        EXPECT_EQ(game.setTasksForLevel(50, chests), chests);
        ASSERT_EQ(game.tasks.size(), 1u);
        EXPECT_EQ(game.tasks.begin()->first, task);
        PredictionLevelSystem::rigMode = PredictionLevelSystem::RigMode::UNRIGGED;
        // Compares addresses, because two tables with equal contents would otherwise hide a wrong
        // choice.
        EXPECT_EQ(&game.getDuplicate(level), &symbols);
        PredictionLevelSystem::rigMode = PredictionLevelSystem::RigMode::EASY;
        EXPECT_EQ(&game.getDuplicate(level), &easy);
    }
    // a value that a damaged player record can contain
    EXPECT_EQ(game.setTasksForLevel(50, std::numeric_limits<int>::min()), 0);
    // A level number of -1 is handed back and also clears the task that the call before has set.
    EXPECT_EQ(game.setTasksForLevel(-1), -1);
    EXPECT_TRUE(game.tasks.empty());
}

} // namespace
