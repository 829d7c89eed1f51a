/*
 * Checks how quick matches raise the multiplier and how waiting lowers it again. The fixture reads
 * a small tuning table, activates the bar and sends the start of the game. Matches, pauses and the
 * end reach the bar as events on the bus, and the tests read the multiplier from the state of the
 * game.
 */
#include "view/bars/MultiplierBar.h"

#include "codec/Json.h"
#include "events/GameEvent.h"
#include "single/view/game/LevelStage.h"
#include "systems/attempt/ScoreRules.h"

namespace {

struct MultiplierBarTest : LevelStage {
    MultiplierBar bar{bus};

    MultiplierBarTest()
    {
        ScoreRules::readTuning(Json::read(R"({"MULTIPLIERS": {"data": [[1, 5, 2], [2, 5, 1.5]]}})").value());
        bar.setActive(true);
        bus.send(GameEvent::START_GAME);
    }
    void match(int pairs)
    {
        // Three pairs take 0.75 seconds in all, which is quick enough to raise the multiplier from
        // 1 to 2.
        for (int i = 0; i < pairs; ++i) {
            bus.send(GameEvent::MAKE_PAIR);
            play(0.25);
        }
    }
};

TEST_F(MultiplierBarTest, quick_matches_are_worth_more_until_they_cease)
{
    match(2);
    EXPECT_EQ(game.multiplier, 1);
    match(1);
    EXPECT_EQ(game.multiplier, 2);
    play(1);
    EXPECT_EQ(game.multiplier, 2);
    play(2);
    EXPECT_EQ(game.multiplier, 1);
    match(1); // it fell to the upper end of the lower part, so one match is enough
    EXPECT_EQ(game.multiplier, 2);
}

TEST_F(MultiplierBarTest, a_pause_costs_nothing)
{
    match(3);
    bus.send(GameEvent::PAUSE_GAME);
    play(60);
    EXPECT_EQ(game.multiplier, 2);
    bus.send(GameEvent::RESUME_GAME);
    play(3);
    EXPECT_EQ(game.multiplier, 1);
}

TEST_F(MultiplierBarTest, after_the_end_nothing_changes_it)
{
    match(3);
    bus.send(GameEvent::END_GAME);
    match(5);
    play(60);
    EXPECT_EQ(game.multiplier, 2);
}

} // namespace
