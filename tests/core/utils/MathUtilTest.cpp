/*
 * Checks the seeded generator, random choices, rounding, angle conversions and array helpers.
 * Fixed seeds make the random tests repeatable. Most other cases sit on a boundary: empty lists,
 * equal values, halves and the largest integer.
 */
#include "utils/MathUtil.h"

#include "time/Random.h"
#include "utils/ArrayUtil.h"
#include "utils/Rndm.h"

#include <array>
#include <gtest/gtest.h>

namespace {

TEST(Rndm, the_same_seed_gives_the_same_numbers)
{
    Rndm generator(1);
    // The seed is multiplied by 16807 modulo 2147483647, then divided by that modulus, and
    // 2.33e-10 is added: 16807 / 2147483647 + 2.33e-10.
    EXPECT_DOUBLE_EQ(generator.random(), 7.826602259425612e-06);
    generator.random(), generator.random();
    EXPECT_EQ(generator.currentSeed(), 1622650073u);
    generator.reset();
    EXPECT_DOUBLE_EQ(generator.random(), 7.826602259425612e-06);

    // These seeds are 0, 1 and 2 times the modulus, so the state is 0 and only the added 2.33e-10
    // remains.
    for (const uint32_t seed : {0u, 2147483647u, 4294967294u})
        EXPECT_EQ(Rndm(seed).random(), 2.33e-10) << seed;
    EXPECT_EQ(Rndm(4294967295u).random(), Rndm(4294967295u % 2147483647u).random());
}

TEST(Rndm, uses_one_random_number_for_each_element)
{
    Rndm generator(5), other(5);
    std::vector one{1}, none = std::vector<int>{};
    generator.shuffle(one);
    generator.shuffle(none);
    EXPECT_FALSE(generator.item(none));
    // The three calls above must use two numbers in total; any other count would shift all later
    // numbers of the same seed.
    other.random(), other.random();
    EXPECT_EQ(generator.currentSeed(), other.currentSeed());
}

TEST(MathUtil, chanceQuantityFrom_chooses_by_weight)
{
    const Random random(1);
    // When no weight is positive, the result is the number of weights, which is not a valid index.
    EXPECT_EQ(MathUtil::chanceQuantityFrom(std::array{0.0, 0.0}), 2u);
    EXPECT_EQ(MathUtil::chanceQuantityFrom(std::array{0.0, 5.0, 0.0}), 1u);
    std::array<int, 3> picks{};
    Rndm generator(7);
    // Each index is expected about 9900 / 3 = 3300 times.
    for (int i = 0; i < 9900; ++i)
        ++picks[MathUtil::chanceQuantityFrom(std::array{33.3, 33.3, 33.4}, &generator)];
    for (const int count : picks)
        EXPECT_NEAR(count, 3300, 200);
}

TEST(MathUtil, random_numbers_are_within_the_range)
{
    const Random random(1);
    // The range from 0 to this value has one number more than an `int` can count, so computing its
    // size as an `int` would overflow.
    constexpr int MAX_INT = std::numeric_limits<int>::max();
    for (int i = 0; i < 1000; ++i) {
        EXPECT_GE(MathUtil::randomInt(0, MAX_INT), 0);
        EXPECT_TRUE(MathUtil::inFullRangeArray(MathUtil::randomIntFromRange(std::array{-2.0, 2.0}), {{-2.0, 2.0}}));
    }
    EXPECT_EQ(MathUtil::randomInt(3, 3), 3);
    EXPECT_EQ(MathUtil::randomIntFromRange({}), 0);
    EXPECT_FALSE(MathUtil::inRangeArray(5, std::array{1.0, 5.0}));
}

TEST(MathUtil, rounds_numbers_and_converts_angles)
{
    EXPECT_EQ(MathUtil::round(2.5), 3);
    // Halves go up, towards positive infinity, unlike `std::round`, which gives -3.
    EXPECT_EQ(MathUtil::round(-2.5), -2);
    EXPECT_DOUBLE_EQ(MathUtil::roundNumber(2.678), 2.67);
    // The default rounds down rather than towards zero, so -2.671 becomes -2.68.
    EXPECT_DOUBLE_EQ(MathUtil::roundNumber(-2.671), -2.68);
    EXPECT_DOUBLE_EQ(MathUtil::roundNumber(0.005, 2, MathUtil::Rounding::ROUND), 0.01);
    EXPECT_DOUBLE_EQ(MathUtil::unwrapDegrees(270), -90);
    EXPECT_DOUBLE_EQ(MathUtil::toPolar({-1, 0}).q, 180);
    EXPECT_EQ(MathUtil::toCartesian({2, std::numeric_limits<double>::quiet_NaN()}), (Point{2, 0}));
    // The number is 0x12345678, and its lowest byte is written first.
    EXPECT_EQ(MathUtil::toHex(305419896), "78563412");
    EXPECT_EQ(MathUtil::toHex(-1, true), "ffffffff");
}

TEST(ArrayUtil, removes_the_last_and_finds_the_first_of_equal_values)
{
    std::vector list{1, 2, 1};
    EXPECT_TRUE(ArrayUtil::removeValueFromArray(list, 1));
    EXPECT_EQ(list, (std::vector{1, 2}));
    EXPECT_FALSE(ArrayUtil::removeValueFromArray(list, 3));
    EXPECT_EQ(ArrayUtil::unite(list, {2, 3, 3}), (std::vector{1, 2, 3}));
    // Duplicates in the first list are kept, whereas `unite` adds the repeated 3 only once.
    EXPECT_EQ(ArrayUtil::intersect(std::vector{1, 1, 2}, {1}), (std::vector{1, 1}));

    // All values are negative, so a search for the maximum that starts at 0 would fail.
    const std::vector heights{-3.0, -5.0, -3.0};
    EXPECT_EQ(ArrayUtil::getMaxElement(heights), &heights[0]);
    EXPECT_EQ(ArrayUtil::getMinElement(heights), &heights[1]);
    EXPECT_EQ(ArrayUtil::getMaxElement(std::vector<double>()), nullptr);
    EXPECT_EQ(*ArrayUtil::getMinElement(std::vector{5u, 0u, 2u}), 0u);
}

} // namespace
