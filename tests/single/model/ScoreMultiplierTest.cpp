#include "model/attempt/ScoreMultiplier.h"

#include "base/Static.h"
#include "codec/Json.h"
#include "model/attempt/ScoreRules.h"

#include <gtest/gtest.h>

namespace {

struct ScoreMultiplierTest : testing::Test {
    ProgramRun run;
    ScoreMultiplier meter;

    ScoreMultiplierTest()
    {
        ScoreRules::readTuning(Json::read(R"({"MULTIPLIERS": {"data": [[1, 5, 2], [2, 5, 1.5]]}})").value());
        meter = {};
    }
    void advance(double seconds)
    {
        for (int frames = static_cast<int>(std::lround(60 * seconds)); frames > 0; --frames)
            meter.advance(1 / 60.0);
    }
    void match(int pairs)
    {
        for (int i = 0; i < pairs; ++i) {
            meter.addMatch();
            advance(0.25);
        }
    }
};

TEST_F(ScoreMultiplierTest, quick_matches_raise_the_multiplier_and_a_pause_lowers_it)
{
    match(2);
    EXPECT_EQ(meter.value(), 1);
    match(1);
    EXPECT_EQ(meter.value(), 2);
    advance(1);
    EXPECT_EQ(meter.value(), 2);
    advance(2);
    EXPECT_EQ(meter.value(), 1);
    match(1); // the value fell only to the upper end of the lower range, so a single match is enough
    EXPECT_EQ(meter.value(), 2);
    advance(60);
    EXPECT_EQ(meter.value(), 1);
}

TEST_F(ScoreMultiplierTest, matches_do_not_count_beyond_the_last_range)
{
    match(50);
    EXPECT_EQ(meter.value(), 2);
    advance(7); // the value falls from 10, the end of the last range, to slightly below its beginning
    EXPECT_EQ(meter.value(), 1);
}

TEST_F(ScoreMultiplierTest, very_quick_matches_count_and_the_value_falls_faster_after_the_first_fall)
{
    for (int pair = 0; pair < 6; ++pair) {
        meter.addMatch();
        advance(0.15);
    }
    EXPECT_EQ(meter.value(), 2);
    meter = {};
    for (int pair = 0; pair < 3; ++pair)
        meter.addMatch();
    advance(0.22);
    EXPECT_EQ(meter.value(), 2);
    advance(4); // for the last 1.8 of these seconds, the value is in the lower range
    match(1);
    EXPECT_EQ(meter.value(), 1);
}

} // namespace
