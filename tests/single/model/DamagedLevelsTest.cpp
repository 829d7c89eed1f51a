/*
 * Loads small level tables in which one row has a damaged cell or parameter and deals tiles on
 * each level that comes out. A table consists of the damaged row, two houses made from it and a
 * valid row with the number 6. That level must come out intact, and no accepted level may lose
 * tiles when its board is filled and reshuffled. Each row gets a new LevelsModel, so nothing
 * carries over from one damage to the next in the table.
 */
#include "model/LevelsModel.h"
#include "systems/board/PlainBoard.h"
#include "systems/board/PredictPairSystem.h"
#include "time/Random.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <limits>

namespace {

constexpr int MAX_INT = std::numeric_limits<int>::max(), MIN_INT = std::numeric_limits<int>::min();

/// The rows of the level table come from a server or a stored file. A damaged value in one row must neither crash the
/// game nor change other levels.
struct DamagedLevels : testing::Test {
    Random random{1};

    // The meaning of a cell depends on its position: 0 is the number, 1 the mode, 3 the
    // parameters, which the tests fill in, and 4 the places of the tiles. Cell 4 has two groups
    // with 8 and 4 places, which makes the 12 tiles that checkRow expects.
    const std::vector<Value> validCells{5,
                                        "normal",
                                        Value::list({25, 60, 100}),
                                        Value(),
                                        "8.10,10.10,12.10,14.10,8.12,10.12,12.12,14.12|10.10,12.10,10.12,12.12",
                                        "",
                                        "",
                                        "512,340",
                                        1,
                                        ""};
    // The content of cell 3, kept as pairs so that a test can damage one by its index. The lists
    // {4, 1} fit the 12 places: four symbols with 2 tiles and one with 4 give 4 * 2 + 1 * 4 = 12.
    const std::vector<std::pair<std::string, Value>> validParams{
        {"level", 1},
        {"order", 1},
        {"score", 120},
        {"chrDir", 1},
        {"timeMultiplier", 1},
        {"maxLevel", 2},
        {"way", "0.8.10-0.14.10"},
        {"rigDifficulty", "RELIEF"},
        {"attemptRange", Value::list({4, 6})},
        {"goldDuplicate", Value::list({4, 1})},
        {"tilesDuplicate", Value::list({4, 1})},
        {"items", Value::list({Value::list({"item1", 1})})},
        {"requiredItems", Value::list({Value::list({"item1", 1})})},
        {"tasks", Value::list({Value::record({{"type", "collectGems"}, {"amount", 4}})})},
    };
    // Among these are text of bare separators, bytes that aren't UTF-8, very long text, ranges in
    // the wrong order and amounts whose sum doesn't fit into an int.
    const std::vector<Value> damages{
        Value(),
        "",
        "null",
        "|||",
        "-|-.-.-|..,,",
        "1.1,2.1,3.2,2.2|1.2,2.1,22.22,23.23",
        "0.8.10-0.8.10-11|0.8.10-99.1.1-5|0.0.0-0.10.10-0.12.10-",
        "01,,5,61,\xff\xfe",
        std::string(5000, '|'),
        std::string(5000, '9'),
        0,
        -1,
        MAX_INT,
        MIN_INT,
        1e300,
        std::numeric_limits<double>::quiet_NaN(),
        Value::list({}),
        Value::list({MAX_INT, MIN_INT}),
        Value::list({MIN_INT, MAX_INT}),
        Value::list({MAX_INT, MAX_INT, MAX_INT}),
        Value::list({Value::list({}), Value(), "item1"}),
        Value::list({Value::list({"item1", MAX_INT}), Value::list({"item1", MAX_INT})}),
        Value::record({{"type", Value::list({1})}}),
    };

    static Value paramsWith(const std::vector<std::pair<std::string, Value>>& fields)
    {
        const Value all = Value::record();
        for (const auto& [name, value] : fields)
            all.set(name, value);
        return all;
    }

    static Value listOf(const std::vector<Value>& items)
    {
        const Value list = Value::list();
        for (const Value& item : items)
            list.add(item);
        return list;
    }

    // Damage to one row is tried in three roles at once: as the row itself and as two houses.
    void checkRow(const std::vector<Value>& damagedRow, const std::string& description)
    {
        SCOPED_TRACE(description);
        std::vector<Value> validRow = validCells, house = damagedRow;
        // An empty row has no cells 0 and 1, which are written below, so the house gets at least
        // these two.
        house.resize(std::max(house.size(), size_t{2}));
        validRow[0] = 6;
        validRow[3] = paramsWith(validParams);
        // With a valid number and mode, the damage in the other cells is also read in the way of a
        // house. Damage to these two cells themselves is tested by damagedRow alone.
        house[0] = 30001;
        house[1] = "poi";
        std::vector<Value> secondHouse = house;
        secondHouse[0] = 30002;

        LevelsModel levels;
        // The valid row comes last, so the assertion below also fails if loading stops at a
        // damaged row.
        levels.loadLevels(Value::list({listOf(damagedRow), listOf(house), listOf(secondHouse), listOf(validRow)}));
        ASSERT_TRUE(levels.getLevel(6));
        EXPECT_EQ(levels.getLevel(6)->totalTiles(), 12);
        // A damaged row may be dropped or accepted. Whatever was accepted must be playable.
        for (const auto& [number, level] : levels.levels()) {
            levels.getLevelThreshold(1, number);
            // {4} is a sound range for each level, while attemptRange is what the loader has made
            // of the row.
            for (const std::vector<int>& range : {std::vector{4}, level.attemptRange}) {
                PlainBoard board(level, level.tilesDuplicate);
                PredictPairSystem::predictTiles(board, range);
                PredictPairSystem::reshuffleTiles(board, range);
                EXPECT_EQ(board.grid().countTiles(), level.totalTiles());
                // A task changes how the board is set up and takes its symbols from goldDuplicate,
                // so it needs a board of its own.
                for (const auto& [type, task] : level.tasks) {
                    PlainBoard boardWithTask(level, level.goldDuplicate, type);
                    PredictPairSystem::predictTiles(boardWithTask, range);
                }
            }
        }
    }
};

TEST_F(DamagedLevels, do_not_affect_the_game_and_other_levels)
{
    // 23 damages in 10 cells and 14 parameters make 552 rows, and the trace names the one that
    // failed.
    for (size_t damage = 0; damage < damages.size(); ++damage) {
        for (size_t cell = 0; cell < validCells.size(); ++cell) {
            std::vector<Value> row = validCells;
            row[3] = paramsWith(validParams);
            // This comes after the parameters are filled in, so that cell 3 can be damaged as a
            // whole too.
            row[cell] = damages[damage];
            checkRow(row, "cell " + std::to_string(cell) + ", damage " + std::to_string(damage));
        }
        for (size_t param = 0; param < validParams.size(); ++param) {
            auto fields = validParams;
            fields[param].second = damages[damage];
            std::vector<Value> row = validCells;
            row[3] = paramsWith(fields);
            checkRow(row, validParams[param].first + ", damage " + std::to_string(damage));
        }
    }
    checkRow({}, "an empty row");
}

} // namespace
