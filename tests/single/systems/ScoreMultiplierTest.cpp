#include "systems/attempt/ScoreMultiplier.h"

#include "base/Static.h"
#include "codec/Json.h"
#include "systems/attempt/ScoreRules.h"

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
    void play(double seconds)
    {
        for (int frames = static_cast<int>(std::lround(60 * seconds)); frames > 0; --frames)
            meter.pass(1 / 60.0);
    }
    void match(int pairs)
    {
        for (int i = 0; i < pairs; ++i) {
            meter.addMatch();
            play(0.25);
        }
    }
};

TEST_F(ScoreMultiplierTest, quick_matches_are_worth_more_until_they_cease)
{
    match(2);
    EXPECT_EQ(meter.value(), 1);
    match(1);
    EXPECT_EQ(meter.value(), 2);
    play(1);
    EXPECT_EQ(meter.value(), 2);
    play(2);
    EXPECT_EQ(meter.value(), 1);
    match(1); // it fell to the upper end of the lower part, so one match is enough
    EXPECT_EQ(meter.value(), 2);
    play(60);
    EXPECT_EQ(meter.value(), 1);
}

TEST_F(ScoreMultiplierTest, no_match_counts_beyond_the_last_part)
{
    match(50);
    EXPECT_EQ(meter.value(), 2);
    play(7); // from its end, at 10 seconds, to a little below its beginning
    EXPECT_EQ(meter.value(), 1);
}

TEST_F(ScoreMultiplierTest, matches_lift_it_at_once_however_quick_and_after_a_fall_it_sinks_faster)
{
    for (int pair = 0; pair < 6; ++pair) {
        meter.addMatch();
        play(0.15);
    }
    EXPECT_EQ(meter.value(), 2);
    meter = {};
    for (int pair = 0; pair < 3; ++pair)
        meter.addMatch();
    play(0.22);
    EXPECT_EQ(meter.value(), 2);
    play(4); // the last 1.8 of them in the lower part
    match(1);
    EXPECT_EQ(meter.value(), 1);
}

} // namespace
