/*
 * Exercises Value through its public calls: conversion between numbers and texts, comparison,
 * member access, copying and the storage of records and lists. Many handles here are const, yet
 * set, remove and clearRecursively work on them, so const protects the handle and not the content
 * behind it. Lists and records are compared by identity, which lets the tests tell a shared
 * container from a separate one with equal content.
 */
#include "codec/Value.h"

#include "codec/NumberText.h"

#include <cmath>
#include <gtest/gtest.h>

namespace {

std::string joinKeys(const Value& record)
{
    std::string keys;
    for (const auto [key, value] : record.members())
        keys += std::string(key) + " ";
    return keys;
}

} // namespace

TEST(ValueTest, converts_between_numbers_and_texts)
{
    // Plain digits are used from 1e-6 up to below 1e21 and an exponent beyond that, so 1e20 is
    // written out but 1e21 is not. The row with -0.0 also passes on the way back, because 0 ==
    // -0.0.
    const std::pair<double, const char*> cases[] = {
        {2, "2"},
        {-0.0, "0"},
        {0.1, "0.1"},
        {1e-6, "0.000001"},
        {1e-7, "1e-7"},
        {-1.5e-9, "-1.5e-9"},
        {123.456, "123.456"},
        {1700000000000, "1700000000000"},
        {1e20, "100000000000000000000"},
        {1e21, "1e+21"},
        {1.25e25, "1.25e+25"},
        {0.1 + 0.2, "0.30000000000000004"},
    };
    for (const auto& [number, text] : cases) {
        EXPECT_EQ(Value(number).text(), text);
        EXPECT_EQ(Value(text).number(), number);
    }
    EXPECT_EQ(Value(" 12.5 ").number(), 12.5);
    EXPECT_EQ(Value("0x1F").number(), 31);
    EXPECT_EQ(Value("").number(), 0);
    EXPECT_TRUE(std::isnan(Value("12px").number()));
    EXPECT_TRUE(std::isnan(Value("nan").number()));
    EXPECT_EQ(NumberText::readLeading("12.5px")->number, 12.5);
    // An e without digits after it does not belong to the number, so the length covers just the 1.
    EXPECT_EQ(NumberText::readLeading("1e").value().length, 1u);
    EXPECT_FALSE(NumberText::readLeading(".px"));
    EXPECT_EQ(Value("abc").integer(), 0);
    EXPECT_EQ(Value(-2.9).integer(), -2);
}

TEST(ValueTest, has_the_truth_values_and_comparisons_of_JavaScript)
{
    for (const Value& value : {Value(), Value(false), Value(0), Value(std::nan("")), Value("")})
        EXPECT_FALSE(value);
    for (const Value& value : {Value(true), Value(-1), Value("0"), Value::list(), Value::record()})
        EXPECT_TRUE(value);

    EXPECT_TRUE(Value(6) == Value(6.0));
    EXPECT_FALSE(Value(6) == "6");
    EXPECT_TRUE(Value(6).equalsLoosely("6"));
    EXPECT_TRUE(Value(true).equalsLoosely(1));
    EXPECT_FALSE(Value().equalsLoosely(0));
    const Value list = Value::list({1});
    // Copying the handle keeps the identity. The next line builds a second list with the same
    // content, which must not be equal.
    EXPECT_TRUE(list == Value(list));
    EXPECT_FALSE(list == Value::list({1}));
}

TEST(ValueTest, failed_tests_print_a_value_as_json)
{
    EXPECT_EQ(testing::PrintToString(Value::record({{"coins", 5}})), R"({"coins":5})");
}

TEST(ValueTest, members_of_a_missing_value_are_missing_too)
{
    const Value data = Value::record({{"CONFIG", Value::record({{"LIVES", 5}})}, {"LIST", Value::list({"a", "b"})}});
    EXPECT_EQ(data["CONFIG"]["LIVES"].number(), 5);
    EXPECT_TRUE(data["CONFIG"]["NONE"]["AT ALL"][3].isNone());
    EXPECT_TRUE(data["LIST"][2].isNone());
    EXPECT_TRUE(data["LIST"]["1"] == "b");
    EXPECT_TRUE(Value::record({{"7", "seven"}})[7] == "seven");
}

TEST(ValueTest, assignment_shares_a_record_and_copy_does_not)
{
    const Value store = Value::record({{"users", Value::record()}});
    // The copy is deep and taken before anna is added, so its own users record stays empty.
    const Value copy = store.copy();
    const Value user = Value::record();
    store["users"].set("anna", user);
    user.set("coins", 12);
    EXPECT_EQ(store["users"]["anna"]["coins"].number(), 12);
    EXPECT_EQ(copy["users"].size(), 0u);
}

TEST(ValueTest, keeps_the_order_of_keys_in_small_and_large_records)
{
    // 7919 and 1000 have no common factor, so the keys differ for i below 1000 and come in a
    // scattered order: 0, 919, 838, 757. The key 0 belongs to i = 0 and is removed, which is why
    // the checks start at 1.
    for (const int count : {3, 16, 17, 500}) {
        const Value record = Value::record();
        std::string expected;
        for (int i = 0; i < count; ++i)
            record.set(std::to_string(i * 7919 % 1000), i);
        record.remove(std::string_view("0"));
        for (int i = 1; i < count; ++i) {
            const std::string key = std::to_string(i * 7919 % 1000);
            EXPECT_EQ(record[std::string_view(key)].number(), i);
            expected += key + " ";
        }
        EXPECT_EQ(joinKeys(record), expected);
        EXPECT_FALSE(record.has("0"));
    }
}

TEST(ValueTest, lists_can_have_gaps)
{
    const Value list = Value::list();
    EXPECT_TRUE(list.set(100, "hundred"));
    EXPECT_EQ(list.size(), 101u);
    EXPECT_TRUE(list[99].isNone());
    EXPECT_FALSE(list.set(Value::MAX_LIST_LENGTH, 1));
    EXPECT_FALSE(list.set("name", 1));
}

TEST(ValueTest, copies_and_frees_very_deep_and_circular_values)
{
    Value deep = Value::list();
    // A copy or destructor that called itself once per level could run out of stack at this depth.
    for (int i = 0; i < 300000; ++i)
        deep = Value::list({deep});
    const Value copy = deep.copy();
    EXPECT_EQ(copy.size(), 1u);

    const Value circle = Value::record();
    circle.set("self", circle);
    const Value other = circle.copy();
    EXPECT_TRUE(other["self"] == other);
    EXPECT_FALSE(other == circle);
    circle.clearRecursively();
    other.clearRecursively();
}
