/*
 * Tests the arithmetic on lists of duplicates, in which entry i counts the symbols that lie on i +
 * 1 pairs. So {0, 36} means 36 symbols on four tiles each, 144 in all. The conversions have to
 * reach a given number of tiles without using more symbols than allowed.
 */
#include "systems/board/DuplicateController.h"

#include <gtest/gtest.h>

namespace {

using Values = DuplicateController::Values;

TEST(DuplicateControllerTest, removes_two_tiles_for_the_golden_pair)
{
    // One symbol of the highest used entry gives up a pair and moves down an entry: {0, 20, 8} has
    // 128 tiles and {0, 21, 7} has 126. In {18} that symbol disappears.
    const std::pair<Values, Values> cases[] = {{{0, 36}, {1, 35}}, {{0, 20, 8}, {0, 21, 7}}, {{18}, {17}}, {{}, {}}};
    for (auto [values, expected] : cases)
        EXPECT_EQ(DuplicateController::convert_duplicate_value_to_gold(values), expected);
}

TEST(DuplicateControllerTest, adapts_the_list_to_the_number_of_tiles_and_symbols)
{
    // For {10, 20, 2}, the result {0, 19, 6} has 19 * 4 + 6 * 6 = 112 tiles and exactly the 25
    // symbols allowed.
    const struct {
        Values values;
        int tiles, symbols;
        Values expected;
    } cases[] = {
        {{0, 30}, 120, 36, {0, 30}},
        {{0, 40}, 144, 36, {0, 36}},
        {{2, 10, 6}, 60, 36, {0, 6, 6}},
        {{0, 0, 0, 0, 9}, 72, 36, {1, 0, 0, 0, 7}},
        {{4, 10}, 72, 36, {4, 16}},
        {{0, 10}, 46, 36, {1, 11}},
        {{6}, 20, 4, {0, 2, 2}},
        {{0, 0, 12}, 72, 10, {0, 0, 4, 6}},
        {{10, 20, 2}, 112, 25, {0, 19, 6}},
        // The list is not changed if the number of tiles or symbols is 0 or negative.
        {{0, 3}, -2, 5, {0, 3}},
        {{0, 3}, 8, 0, {0, 3}},
        {{1}, 0, -1, {1}},
    };
    for (auto [values, tiles, symbols, expected] : cases)
        EXPECT_EQ(DuplicateController::create_valid_duplicate_values(values, tiles, symbols), expected) << tiles;
}

TEST(DuplicateControllerTest, reports_presets_that_do_not_fit)
{
    // The list {0, 30, 4} fits the 144 tiles, but {0, 30, 5} has 150. The presets {30} and {7}
    // need 37 symbols where 36 exist, and the last ones need 100 + 60 tiles. These two totals are
    // reported before the missing exact duplicates.
    const struct {
        Values exact, flexible, values;
        const char* answer;
    } cases[] = {
        {{0, 2}, {0, 0, 3}, {0, 30, 4}, "valid"},
        {{0, 2}, {0, 0, 5}, {0, 30, 4}, "Not enough duplicates are set high enough for flexible presets."},
        {{0, 31}, {}, {0, 30, 4}, "Exact preset requires more than duplicate_values has available for 4 duplicates."},
        {{}, {}, {0, 30, 5}, "duplicate_values is not valid. Please make that valid first."},
        {{30}, {7}, {0, 30, 4}, "Too many symbols in presets."},
        {{0, 0, 0, 0, 10},
         {0, 0, 10},
         {0, 30, 4},
         "Too many preset tiles. More than total tiles. Impossible to set unless it's editor bug."},
    };
    for (auto [exact, flexible, values, answer] : cases)
        EXPECT_EQ(DuplicateController::check_presets_duplicates_valid(exact, flexible, values, 144, 36), answer);
}

TEST(DuplicateControllerTest, keeps_the_tiles_of_presets)
{
    Values exact{1}, flexible{0, 2, 1};
    EXPECT_EQ(DuplicateController::create_valid_duplicate_values_with_presets(exact, flexible, {0, 0, 0}, 40, 12),
              (Values{1, 8, 1}));
    // The flexible list is changed in place and grows to fill the board. With the exact {1} it
    // makes 2 + 32 + 6 = 40 tiles.
    EXPECT_EQ(flexible, (Values{0, 8, 1}));

    exact = {0, 35};
    EXPECT_EQ(DuplicateController::create_valid_duplicate_values_with_exact_presets(exact, {}, {0, 36}, 144, 36),
              (Values{0, 36}));
    // The two exact symbols take 4 tiles, so one symbol on four tiles has to go: 2 * 2 + 24 * 4 =
    // 100.
    exact = {2};
    EXPECT_EQ(DuplicateController::create_valid_duplicate_values_with_exact_presets(exact, {}, {0, 25}, 100, 30),
              (Values{2, 24}));
}

TEST(DuplicateControllerTest, converts_saved_groups_to_counts_of_tiles)
{
    // Two places count in the first entry and four in the second, with or without a symbol. A
    // group of three is not counted but still lengthens the list.
    const std::pair<const char*, Values> cases[] = {
        {"0.1.1-0.3.1-11|0.1.3-0.3.3-0.5.3-0.7.3-", {1, 1}}, {"0.1.1-0.3.1-0.5.1-", {0, 0}}, {"", {}}};
    for (const auto& [text, expected] : cases)
        EXPECT_EQ(DuplicateController::convert_saved_preset_to_duplicate_data_format(text), expected) << text;
}

} // namespace
