/*
 * Checks which item a level's chest offers, given what the player owns and what the houses still
 * need. `need` loads a small world into the models: one house that requires the items, and level 7
 * that can hold them. After that a test either builds a `PredictionTreasureSystem` and reads its
 * chances and draws, or asks the static `getNextItem`. Both depend on static settings of the
 * class, so these and `need` have to be in place before the system is asked.
 */
#include "systems/chests/PredictionTreasureSystem.h"

#include "event/EventSender.h"
#include "managers/StorageManager.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "time/Clock.h"
#include "time/Random.h"
#include "time/Timers.h"

#include <gtest/gtest.h>

namespace {

/// A zone whose houses need 100 of each item, so that what the player has is a percentage.
struct PredictionTreasureSystemTest : testing::Test {
    ProgramRun run;
    Clock clock{Clock::Kind::HELD};
    Timers timers;
    Random random{1};
    EventSender dispatcher;
    StorageManager storage;
    LevelsModel levels;
    // Takes `dispatcher`, which therefore has to be declared above it.
    ItemsModel items{dispatcher};

    void SetUp() override
    {
        PredictionTreasureSystem::maxItemPercentDifferenceAllowed = 30;
        items.loadItems({});
    }
    // Item 1 gets the first amount, item 2 the second and so on. A later call in the same test
    // replaces the earlier amounts.
    void need(const std::vector<int>& owned)
    {
        Value needed = Value::list(), had = Value::list();
        for (size_t i = 0; i < owned.size(); ++i) {
            const std::string name = "item" + std::to_string(i + 1);
            needed.add(Value::list({name, 100}));
            had.add(Value::record({{"name", name}, {"amount", owned[i]}, {"info", ""}}));
        }
        const Value poi = Value::record({{"level", 1}, {"order", 1}, {"maxLevel", 5}, {"requiredItems", needed}});
        // item2 stands before item1, unlike in the house's list, so that a test can tell which of
        // the two orders `itemNo` counts in. No house needs item9.
        const Value level = Value::record({{"items", Value::list({Value::list({"item2", 1}), Value::list({"item1", 1}),
                                                                  Value::list({"item9", 1})})}});
        levels.loadLevels(Value::list({row(7, "normal", level), row(30001, "poi", poi)}));
        items.loadUserItems(had);
    }
    static Value row(int number, const char* mode, const Value& params)
    {
        return Value::list({number, mode, Value::list({40, 70, 95}), params, "", "", "", "0,0", 1});
    }
    static std::vector<double> chances(const PredictionTreasureSystem& odds, size_t count)
    {
        std::vector<double> all;
        for (size_t i = 1; i <= count; ++i)
            all.push_back(odds.getChance("item" + std::to_string(i)));
        return all;
    }
};

TEST_F(PredictionTreasureSystemTest, an_item_without_a_name_is_passed_over)
{
    need({0});
    // A copy, so that the level in the model keeps its own items.
    LevelVO level = *levels.getLevel(7);
    level.items = {{}, {"item1", 1}};
    const auto item = PredictionTreasureSystem::getNextItem(level);
    ASSERT_TRUE(item);
    // Numbers start at 1 and include the nameless entry that was skipped.
    EXPECT_EQ(item->itemNo, 2);
}

TEST_F(PredictionTreasureSystemTest, what_is_needed_most_comes_most_often)
{
    // The allowed difference is 30. Amounts of 20 and 0 are closer than that and share evenly; 30
    // and 0 reach it, and the fuller item gets nothing. With 15, 10, 5 and 0 the fullest drops
    // out, and one of the other three gets 33.4 so that the sum is 100.
    const struct {
        std::vector<int> owned;
        std::vector<double> chances;
    } cases[] = {{{0}, {100}},
                 {{20, 0}, {50, 50}},
                 {{30, 0}, {0, 100}},
                 {{0, 0, 50}, {50, 50, 0}},
                 {{40, 10, 40}, {0, 100, 0}},
                 {{60, 20, 10}, {0, 30, 70}},
                 {{15, 10, 5, 0}, {0, 33.4, 33.3, 33.3}},
                 {{150, 100}, {0, 100}}};
    for (const auto& each : cases) {
        need(each.owned);
        // Compares the doubles exactly, so the chances have to come out already rounded to a
        // tenth.
        EXPECT_EQ(chances(PredictionTreasureSystem(1, 7), each.owned.size()), each.chances)
            << testing::PrintToString(each.owned);
    }
}

TEST_F(PredictionTreasureSystemTest, draws_by_the_chances)
{
    need({60, 20, 10});
    const PredictionTreasureSystem odds(1, 7);
    std::map<std::string, int> drawn;
    for (int i = 0; i < 100'000; ++i)
        ++drawn[odds.getChestData()];
    // item1 has a chance of 0 and must not turn up at all. This goes before the next line, where
    // `[]` would add a missing name.
    EXPECT_EQ(drawn.size(), 2u);
    // 700 is nearly five standard deviations (about 145 for 100,000 draws at 70 percent), so
    // chance alone hardly ever breaks the limit.
    EXPECT_NEAR(drawn["item3"], 70'000, 700);

    need({0, 0, 0});
    const PredictionTreasureSystem even(1, 7);
    drawn.clear();
    for (int i = 0; i < 100'000; ++i)
        ++drawn[even.getChestData()];
    // A name that was never drawn would be noticed too: the other two would share 100,000 draws,
    // and one would have at least 50,000.
    for (const auto& [name, times] : drawn)
        EXPECT_NEAR(times, 33'333, 700) << name;
}

TEST_F(PredictionTreasureSystemTest, a_level_gives_each_item_once_and_then_none)
{
    need({0, 0});
    PredictionTreasureSystem odds(1, 7);
    const std::string first = odds.getChestData();
    // Drawing alone uses nothing up; an item leaves the draw only when it is reported here.
    odds.usesItems(first, true);
    const std::string second = odds.getChestData();
    EXPECT_NE(first, second);
    odds.usesItems(second, true);
    EXPECT_EQ(odds.getChestData(), "");
}

TEST_F(PredictionTreasureSystemTest, a_promised_item_comes_first)
{
    // By the amounts alone item1 would have no chance, being 90 ahead of item2, so only the
    // promise can bring it.
    need({90, 0});
    PredictionTreasureSystem::PREDICTED_BY_TUTORIAL = "item1";
    const auto item = PredictionTreasureSystem::getNextItem(*levels.getLevel(7));
    ASSERT_TRUE(item);
    EXPECT_EQ(item->itemNo, 2) << "counted in the level's own order";
    EXPECT_EQ(item->data["chance"].whole(), 100);

    PredictionTreasureSystem odds(1, 7);
    odds.usesItems("item1", true);
    EXPECT_EQ(odds.getChestData(), "item2") << "once it is there, the others follow";

    PredictionTreasureSystem::PREDICTED_BY_TUTORIAL = "item5";
    // There is no fallback to item2, although the player lacks it.
    EXPECT_FALSE(PredictionTreasureSystem::getNextItem(*levels.getLevel(7))) << "it lies on another level";
}

} // namespace
