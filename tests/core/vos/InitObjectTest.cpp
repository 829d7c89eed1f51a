/*
 * Checks how structs are read from records and written back by means of a static `fields`
 * function, and how an `InitObject` hands out either kind of content as a struct.
 */
#include "vos/InitObject.h"

#include <gtest/gtest.h>

namespace {

struct Chest {
    std::string name = "oak";
    int coins = 5;
    double odds = 1;
    bool isOpen = true;
    std::vector<int> keys;
    std::optional<double> time;
    // Passes each name with its member pointer to the visitor. Reading and writing both use this
    // list, so a member that is not listed here would be neither stored nor restored.
    static void fields(auto&& field)
    {
        field("name", &Chest::name);
        field("coins", &Chest::coins);
        field("odds", &Chest::odds);
        field("isOpen", &Chest::isOpen);
        field("keys", &Chest::keys);
        field("time", &Chest::time);
    }
};

TEST(Fields, readFields_converts_values_and_keeps_missing_ones)
{
    Chest chest;
    // A null is not the same as a missing member: `odds` becomes NaN, while `name` keeps its
    // default. Fractions are cut, even from the text "12.9", and the unknown `lid` is ignored.
    readFields(chest, Value::record({{"coins", "12.9"}, {"odds", {}}, {"keys", Value::list({1, 2.7})}, {"lid", 3}}));
    EXPECT_EQ(chest.name, "oak");
    EXPECT_EQ(chest.coins, 12);
    EXPECT_TRUE(std::isnan(chest.odds));
    EXPECT_EQ(chest.keys, (std::vector{1, 2}));
    EXPECT_FALSE(chest.time);
}

TEST(Fields, writeFields_and_readFields_restore_the_same_record)
{
    // Every value differs from its default, so a member that gets lost on the way is noticed.
    const Chest chest{.name = "gold", .coins = -3, .odds = 0.25, .isOpen = false, .keys = {7}, .time = 1.5};
    const Value stored = writeFields(chest);
    EXPECT_EQ(stored.size(), 6u);
    const Chest again = fromValue<Chest>(stored);
    EXPECT_EQ(again.name, "gold");
    EXPECT_EQ(again.coins, -3);
    EXPECT_EQ(again.odds, 0.25);
    EXPECT_FALSE(again.isOpen);
    EXPECT_EQ(again.keys, chest.keys);
    EXPECT_EQ(again.time, 1.5);
}

TEST(InitObject, can_contain_a_record_or_a_value)
{
    EXPECT_EQ(InitObject(Chest{.coins = 9}).as<Chest>().coins, 9);
    EXPECT_EQ(InitObject(Value::record({{"coins", 8}})).as<Chest>().coins, 8);
    EXPECT_EQ(InitObject().as<Chest>().coins, 5);
    EXPECT_TRUE(InitObject().isNone());
}

} // namespace
