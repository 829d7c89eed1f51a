/*
 * Checks how likely each item is to be a level's treasure, given what the player already owns.
 * setItems() loads a level 7 with a list of items, a house 30001 that requires items, and the
 * player's stock, so a test calls it before it asks for a prediction. The tests then read
 * getChance(), draw many times with getChestData(), or call the static getNextItem(), which also
 * gives the position in the level's list.
 */
#include "model/attempt/PredictionTreasureSystem.h"

#include "event/EventSender.h"
#include "managers/StorageManager.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "time/Clock.h"
#include "time/Random.h"
#include "time/Timers.h"

#include <gtest/gtest.h>

namespace {

/// The house needs 100 of each item, so that the amount of an item is also its percentage.
struct PredictionTreasureSystemTest : testing::Test {
    ProgramRun run;
    Clock clock{Clock::Kind::HELD};
    Timers timers;
    Random random{1};
    EventSender dispatcher;
    StorageManager storage;
    LevelsModel levels;
    ItemsModel items{dispatcher};

    void SetUp() override
    {
        PredictionTreasureSystem::maxItemPercentDifferenceAllowed = 30;
        items.loadItems({});
    }
    void setItems(const std::vector<int>& owned)
    {
        Value required = Value::list(), existing = Value::list();
        for (size_t i = 0; i < owned.size(); ++i) {
            const std::string name = "item" + std::to_string(i + 1);
            required.add(Value::list({name, 100}));
            existing.add(Value::record({{"name", name}, {"amount", owned[i]}, {"info", ""}}));
        }
        const Value poi = Value::record({{"level", 1}, {"order", 1}, {"maxLevel", 5}, {"requiredItems", required}});
        // item2 stands before item1, so that a position in this list differs from the number in
        // the name: item1 has position 2. The house doesn't require item9 unless a test passes
        // nine amounts.
        const Value level = Value::record({{"items", Value::list({Value::list({"item2", 1}), Value::list({"item1", 1}),
                                                                  Value::list({"item9", 1})})}});
        levels.loadLevels(Value::list({row(7, "normal", level), row(30001, "poi", poi)}));
        items.loadUserItems(existing);
    }
    static Value row(int number, const char* mode, const Value& params)
    {
        return Value::list({number, mode, Value::list({40, 70, 95}), params, "", "", "", "0,0", 1});
    }
    static std::vector<double> chances(const PredictionTreasureSystem& prediction, size_t count)
    {
        std::vector<double> result;
        for (size_t i = 1; i <= count; ++i)
            result.push_back(prediction.getChance("item" + std::to_string(i)));
        return result;
    }
};

TEST_F(PredictionTreasureSystemTest, an_item_without_a_name_is_skipped)
{
    setItems({0});
    LevelVO level = *levels.getLevel(7);
    // The nameless entry is passed over but still counts as a position, so item1 is number 2 and
    // not 1.
    level.items = {{}, {"item1", 1}};
    const auto item = PredictionTreasureSystem::getNextItem(level);
    ASSERT_TRUE(item);
    EXPECT_EQ(item->itemNo, 2);
}

TEST_F(PredictionTreasureSystemTest, the_rarest_items_have_the_highest_chance)
{
    // An item is out if it is 30 or more points above the rarest one: 20 against 0 gives 50 to
    // each, 30 against 0 gives nothing. At most three items share the chance, so of 15, 10, 5 and
    // 0 the first gets 0, and 33.4 makes up the sum of 100.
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
    for (const auto& test : cases) {
        setItems(test.owned);
        EXPECT_EQ(chances(PredictionTreasureSystem(1, 7), test.owned.size()), test.chances)
            << testing::PrintToString(test.owned);
    }
}

TEST_F(PredictionTreasureSystemTest, getChestData_follows_the_chances)
{
    setItems({60, 20, 10});
    const PredictionTreasureSystem prediction(1, 7);
    std::map<std::string, int> counts;
    for (int i = 0; i < 100'000; ++i)
        ++counts[prediction.getChestData()];
    // item1 has a chance of 0, so two names remain. The size is compared first because the access
    // by name below would insert a missing one. With a standard deviation of about 145, a
    // tolerance of 700 is ample.
    EXPECT_EQ(counts.size(), 2u);
    EXPECT_NEAR(counts["item3"], 70'000, 700);

    setItems({0, 0, 0});
    const PredictionTreasureSystem equalChances(1, 7);
    counts.clear();
    for (int i = 0; i < 100'000; ++i)
        ++counts[equalChances.getChestData()];
    for (const auto& [name, count] : counts)
        EXPECT_NEAR(count, 33'333, 700) << name;
}

TEST_F(PredictionTreasureSystemTest, each_item_comes_once_and_after_all_items_there_is_none)
{
    setItems({0, 0});
    PredictionTreasureSystem prediction(1, 7);
    const std::string first = prediction.getChestData();
    // A used item leaves the draw; an empty name means that none is left.
    prediction.usesItems(first, true);
    const std::string second = prediction.getChestData();
    EXPECT_NE(first, second);
    prediction.usesItems(second, true);
    EXPECT_EQ(prediction.getChestData(), "");
}

TEST_F(PredictionTreasureSystemTest, an_item_that_a_tutorial_has_announced_comes_first)
{
    setItems({90, 0});
    // By stock alone item2 would get 100, since 90 is more than 30 above 0. The announcement
    // overrides that.
    PredictionTreasureSystem::PREDICTED_BY_TUTORIAL = "item1";
    const auto item = PredictionTreasureSystem::getNextItem(*levels.getLevel(7));
    ASSERT_TRUE(item);
    EXPECT_EQ(item->itemNo, 2) << "the position in the list of the level";
    EXPECT_EQ(item->data["chance"].integer(), 100);

    PredictionTreasureSystem prediction(1, 7);
    prediction.usesItems("item1", true);
    EXPECT_EQ(prediction.getChestData(), "item2") << "after the announced item, the other ones follow";

    PredictionTreasureSystem::PREDICTED_BY_TUTORIAL = "item5";
    EXPECT_FALSE(PredictionTreasureSystem::getNextItem(*levels.getLevel(7)))
        << "this level doesn't have the announced item";
}

} // namespace
