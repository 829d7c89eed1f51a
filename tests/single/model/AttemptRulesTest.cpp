/*
 * Checks the rules that turn tuning tables and earlier results into points, time limits and the
 * difficulty of a board. Tests load small JSON tables into the static rule classes, put attempts
 * into the player's record and compare the outcome with numbers that can be worked out by hand.
 * The tables must be read before a rule is asked. The fixtures build on each other: AttemptRules
 * gives access to the player and a level, and Difficulty adds the start of a game.
 */
#include "codec/Json.h"
#include "model/GameModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/attempt/MatchTimes.h"
#include "model/attempt/PredictionLevelSystem.h"
#include "model/attempt/RigTables.h"
#include "model/attempt/ScoreRules.h"
#include "model/attempt/TimeLimits.h"
#include "model/attempt/TimeSystem.h"
#include "single/GameTest.h"

namespace {

Value parseJson(const std::string& text)
{
    return Json::read(text).value();
}

TEST(ScoreRulesTest, points_depend_on_victories_and_on_the_multiplier)
{
    const ProgramRun run;
    ScoreRules::readTuning(parseJson(R"({"SCORING": {"makePair": 15, "multipliers": [1, 1, 2, 0, 5]},
                                    "SCORE_MULTIPLIER_WINS": [1, 3, 5], "SCORE_MULTIPLIERS": [1.5, 1.2]})"));
    // With one victory 15 * 1.5 = 22.5 is cut to 22, and from three victories on 15 * 1.2 = 18.
    // The last multiplier also holds for 9 victories, beyond the end of the table.
    const std::pair<int, int> byWins[] = {{0, 15}, {1, 22}, {2, 22}, {3, 18}, {9, 18}};
    for (const auto& [wins, points] : byWins)
        EXPECT_EQ(ScoreRules::points(wins), points) << wins;
    // The requested number is an index into "multipliers", counted from 0. Index 3 holds a 0,
    // which is not used as a multiplier, so the result is 5, as it is for index 7 behind the end.
    const std::pair<int, int> byMeter[] = {{1, 1}, {2, 2}, {3, 5}, {7, 5}};
    for (const auto& [requested, multiplier] : byMeter)
        EXPECT_EQ(ScoreRules::multiplier(requested), multiplier) << requested;
}

TEST(ScoreRulesTest, getMultiplier_finds_the_range_of_a_value)
{
    const ProgramRun run;
    // This has to come before readTuning, as it checks the answer without a table.
    EXPECT_EQ(ScoreRules::getMultiplier(3), nullptr);
    ScoreRules::readTuning(parseJson(R"({"MULTIPLIERS": {"data": [[1, 10, 2], [2, 8.5, 2], [3, 6, 1]]}})"));
    // The second column holds the length of each range, so the ranges start at 0, 10 and 10 + 8.5
    // = 18.5, and a start belongs to its own range. Values below 0 or behind the last range get
    // the last row.
    const std::pair<double, int> parts[] = {{-1, 3}, {0, 1}, {9.9, 1}, {10, 2}, {18.4, 2}, {18.5, 3}, {99, 3}};
    for (const auto& [time, multiplier] : parts)
        EXPECT_EQ(ScoreRules::getMultiplier(time)->multiplier, multiplier) << time;
}

TEST(MatchTimesTest, the_remaining_time_is_estimated_from_the_matches_so_far)
{
    MatchTimes times;
    EXPECT_EQ(times.timeToFinish(40), 0);
    // Eleven matches have ten gaps of 5 seconds between them, so 20 tiles take 50 seconds, or 2.5
    // seconds for each tile.
    for (int64_t match = 0; match <= 10; ++match)
        times.add(1000 + match * 5000, 2, 30);
    // The result includes the time played so far: 50 + 40 * 2.5 = 150.
    EXPECT_DOUBLE_EQ(times.timeToFinish(40), 150);
    // a long pause counts only in part, since the player was probably interrupted
    times.add(1000 + 50'000 + 100'000, 2, 30);
    // The pause of 100 seconds counts as 30, the last argument of add, so the total is 50 + 30 =
    // 80 with no tiles left.
    EXPECT_DOUBLE_EQ(times.timeToFinish(0), 80);
}

/// The results of earlier attempts decide about the time limit and the difficulty of the next one.
struct AttemptRules : GameTest {
    static UserVO& player() { return *UserModel::current().user(); }
    // The level is returned as a copy, so a test can change it without touching the shared model.
    static LevelVO level(int number = 3) { return *LevelsModel::current().getLevel(number); }
};

TEST_F(AttemptRules, the_time_limit_of_a_chest_depends_on_the_previous_chests)
{
    TimeLimits::readTuning(parseJson(R"({"SECOND_CHEST_TIME_TILE_MULTIPLIER": 3, "THIRD_CHEST_TIME_TILE_MULTIPLIER": 2,
        "TTF_UNRIGGED_TIME_MULTIPLIER": 1, "TTF_RIGGED_TIME_MULTIPLIER": 2, "TTF_EASY_TIME_MULTIPLIER": 3,
        "HARD_TILE_TASK_TIME_MULTIPLIER": 1.5, "MINIMUM_TIME_GIVEN": 40, "MINIMUM_TIME_GIVEN_EASY_GOLD_TASK": 400})"));
    const int tiles = level().totalTiles();
    // Both earlier attempts are overwritten in each call, so one expectation doesn't affect the
    // next.
    const auto limit = [](int stage, AttemptVO first, AttemptVO second) {
        player().attempt(3, 0) = first;
        player().attempt(3, 1) = second;
        return TimeLimits::getChestTimeLimit(level(), stage);
    };
    const auto finishedIn = [](int seconds, int rigMode = 0) {
        return AttemptVO{.rigMode = rigMode, .timeToFinish = seconds};
    };
    // Limits are rounded to the nearest multiple of 15: 97 becomes 90 and 98 becomes 105. A rigged
    // board doubles the time first, so 98 * 2 = 196 becomes 195.
    EXPECT_EQ(limit(1, finishedIn(97), {}), 90);
    EXPECT_EQ(limit(1, finishedIn(98), {}), 105);
    EXPECT_EQ(limit(1, finishedIn(98, 1), {}), 195);
    EXPECT_EQ(limit(1, finishedIn(10), {}), 45) << "at least 40 seconds, rounded to 15 seconds";
    EXPECT_EQ(limit(1, finishedIn(10, 2), {}), 405) << "at least 400 seconds after an easy board";
    // The limit now comes from the number of tiles. The tolerance of 8 covers the rounding, which
    // moves a value by 7.5 at most.
    EXPECT_NEAR(limit(1, finishedIn(2), {}), tiles * 3, 8) << "two seconds are too short to count";
    // The hard task gives 100 * 1.5 = 150, and the 500 seconds of the second chest don't raise it.
    // If the first time is 0, the second one is used: 200 * 1.5 = 300.
    EXPECT_EQ(limit(2, finishedIn(100), finishedIn(500)), 150);
    EXPECT_EQ(limit(2, finishedIn(0), finishedIn(200)), 300);
    EXPECT_NEAR(limit(2, finishedIn(0), finishedIn(0)), std::max(tiles * 2, 40), 8);
    // Unlike the lambda above, this replaces all attempts at once, so a stage can have no result
    // at all instead of an empty one.
    const auto limitWithout = [](int stage, decltype(LevelResultVO::attempts) stages) {
        player().levels[3].attempts = stages;
        return TimeLimits::getChestTimeLimit(level(), stage);
    };
    EXPECT_EQ(limitWithout(2, {finishedIn(100)}), 150) << "the second chest was bought, so only the first one counts";
    EXPECT_NEAR(limitWithout(1, {}), tiles * 3, 8) << "no earlier result is known";
    EXPECT_NEAR(limitWithout(2, {}), std::max(tiles * 2, 40), 8);
}

/// The time limit must also grow if the player has won the first chest quickly, but needs more time now.
TEST_F(AttemptRules, each_defeat_extends_the_time_limit_of_the_same_level)
{
    LevelResultVO& result = player().levels[3];
    for (const int stage : {1, 2})
        for (const int easySeconds : {0, 5, 100}) { // unknown, too short to count, slow
            result.attempts = {AttemptVO{.timeToFinish = easySeconds}};
            const int before = TimeLimits::getChestTimeLimit(level(), stage);
            const auto limit = [&](int fails) {
                result.attempts[static_cast<size_t>(stage)] = AttemptVO{.fails = fails};
                return TimeLimits::getChestTimeLimit(level(), stage);
            };
            EXPECT_EQ(limit(0), before);
            EXPECT_GT(limit(2), before) << stage << ", " << easySeconds;
            // Ten defeats double the limit. Rounding can shift the earlier limit by 7.5, which
            // doubles to 15, and the new limit by another 7.5, hence 22.5.
            EXPECT_NEAR(limit(10), 2 * before, 22.5) << stage << ", " << easySeconds;
        }
    // The defeats now belong to the second chest, while the limit is asked for the stage after it.
    result.attempts = {AttemptVO{.timeToFinish = 100}, AttemptVO{.fails = 10}};
    const int afterLosses = TimeLimits::getChestTimeLimit(level(), 2);
    result.attempts[1]->fails = 0;
    EXPECT_NEAR(afterLosses, 2 * TimeLimits::getChestTimeLimit(level(), 2), 22.5)
        << "defeats at the second chest also count for the third one";
}

TEST_F(AttemptRules, the_time_limit_of_a_house_depends_on_the_previous_houses)
{
    TimeLimits::readTuning(parseJson(R"({"POI_START_TIME": 6, "POI_MINIMUM_TIME_GIVEN": 60,
                                    "POI_IGNORE_SLOWEST_PERCENT": 25, "INCREASE_MULTIPLIER_PER_FAIL": 0.5})"));
    const LevelsModel& levels = LevelsModel::current();
    // The houses are given by their position, but the results are stored under the number of the
    // level that belongs to the house.
    const auto finish = [&](int house, AttemptVO attempt) {
        const int number = levels.getPoiLevels(house, 1)->number;
        player().levels[number].stars = 1;
        player().attempt(number, 0) = attempt;
    };
    LevelVO early = *levels.getPoiLevels(2, 1), late = early;
    // Both multipliers are set to 1, so that the expected seconds follow from the tuning and the
    // results alone.
    early.timeMultiplier = late.timeMultiplier = 1;
    late.level = 9;
    // POI_START_TIME is in minutes, so 6 gives 360 seconds.
    EXPECT_EQ(TimeLimits::getPoiTime(early), 360) << "no earlier result is known";
    finish(1, {.timeToFinish = 200});
    finish(2, {.timeToFinish = 100});
    // This is the mean of 200 and 100 seconds.
    EXPECT_EQ(TimeLimits::getPoiTime(early), 150);
    EXPECT_EQ(TimeLimits::getPoiTime(late), 360) << "results of the first houses don't count for later ones";

    finish(6, {.timeToFinish = 900});
    finish(7, {.timeToFinish = 300});
    finish(8, {.rigMode = 2, .timeToFinish = 30});
    EXPECT_EQ(TimeLimits::getPoiTime(late), 300) << "neither the slowest house nor the one with an easy board counts";
    finish(8, {.fails = 1, .timeToFinish = 0});
    // One defeat adds the 0.5 of INCREASE_MULTIPLIER_PER_FAIL: 300 * 1.5 = 450. The time of 0
    // doesn't enter the average.
    EXPECT_EQ(TimeLimits::getPoiTime(late), 450) << "more time after a defeat";
}

struct Difficulty : AttemptRules {
    using Mode = PredictionLevelSystem::RigMode;

    void SetUp() override
    {
        GameTest::SetUp();
        GameModel::current().setTasksForLevel(3, 0);
    }
    static void setSegment(const std::string& segment)
    {
        RigTables::parseData(parseJson(R"({"RIG_SYSTEM_SEGMENTS_GOLD_TASK": {"RELIEF": )" + segment + "}}"));
    }
    // Starts level 3, gives the player the attempt and lets the system decide. The attempt is
    // stored after startGame, so that the check sees these values. The result is read from the
    // static rigMode, and "RELIEF" must match the key used in setSegment.
    static Mode chooseRigMode(AttemptVO attempt = {})
    {
        GameModel::current().startGame(3);
        GameModel::current().setMapStarted(true);
        player().attempt(3, 0) = attempt;
        LevelVO played = level();
        played.rigEnabled = true;
        played.rigDifficulty = "RELIEF";
        PredictionLevelSystem::checkRigMode(played, GameModel::current().currentAttempt());
        return PredictionLevelSystem::rigMode;
    }
};

TEST_F(Difficulty, several_defeats_lead_to_an_easy_board)
{
    // All chances that matter are 0 or 1, which makes the result predictable. The rigged row
    // covers only the first attempt, so later attempts are unrigged unless a rule for the easy
    // board applies.
    setSegment(R"({"easyMode": {"failedAttempts": 3, "failedAttempts2": 1, "closeAttempts": 1,
                                "hoursAfterFirstAttempt": 4, "hoursAfterLastAttempt": 2,
                                "attempts": [{"range": [1, 99], "easyModeChance": 1}]},
                   "attempts": [{"range": [1, 1], "closeChance": [0, 1], "rigChance": 1}]})");
    // Times are in seconds. One defeat is enough for an easy board if the first attempt is over 4
    // hours old and the last one over 2 hours, so a break of 3 hours counts and one of 1 hour
    // doesn't.
    const int64_t now = ServerClock::current().now(), hour = 3600;
    const struct {
        const char* description;
        AttemptVO attempt;
        Mode mode;
    } players[] = {
        {"new", {}, Mode::RIGGED},
        {"lost twice", {.fails = 2}, Mode::UNRIGGED},
        {"lost three times", {.fails = 3}, Mode::EASY},
        {"returns after three hours",
         {.fails = 1, .firstAttemptTime = now - 5 * hour, .lastAttemptTime = now - 3 * hour},
         Mode::EASY},
        {"returns after one hour",
         {.fails = 1, .firstAttemptTime = now - 5 * hour, .lastAttemptTime = now - hour},
         Mode::UNRIGGED},
        {"has almost won", {.fails = 1, .closeFails = 1, .firstAttemptTime = now - 2 * hour}, Mode::EASY},
        {"the board stays easy until the level is won", {.fails = 0, .rigMode = 2}, Mode::EASY},
    };
    for (const auto& [description, attempt, mode] : players) {
        EXPECT_EQ(chooseRigMode(attempt), mode) << description;
        EXPECT_EQ(PredictionLevelSystem::isEasyModeCandidate, mode == Mode::EASY) << description;
    }
}

/// If a missing value counted as 0 or 1, all players of a segment would always get the same kind of board.
TEST_F(Difficulty, incomplete_tables_leave_the_deal_to_chance)
{
    // Each text leaves out something that a rule needs, such as the range or "closeChance", even
    // where the chance itself is 1.
    for (const char* segment : {"{}", R"({"attempts": [{}]})", R"({"attempts": [{"range": [1, 9], "rigChance": 1}]})",
                                R"({"easyMode": {"attempts": [{"easyModeChance": 1}]}})"}) {
        setSegment(segment);
        EXPECT_EQ(chooseRigMode(), Mode::UNRIGGED) << segment;
    }
    RigTables::parseData(parseJson("{}"));
    EXPECT_EQ(chooseRigMode(), Mode::UNRIGGED);
}

TEST_F(Difficulty, a_level_with_all_its_items_has_a_table_of_its_own)
{
    // The player gets all items of the level, which makes the table for passed levels apply
    // instead of the segments.
    for (const auto& item : level().items)
        ItemsModel::current().addItem(item.front().text(), 1, "3");
    RigTables::parseData(parseJson(R"({"RIG_PROBABILITY_FOR_PASSED_LEVEL": [
        {"level_range": [10, 20], "rig_mode_chance": {"disabled": 1, "regular": 0}},
        {"level_range": [21, 30], "rig_mode_chance": {"disabled": -1, "regular": 0}}]})"));
    // Level 3 lies below both ranges. In the last row neither "disabled" nor "regular" has a
    // positive chance, which leaves the easy board.
    EXPECT_EQ(chooseRigMode({.fails = 9}), Mode::EASY) << "levels that are in no row use the last one";
}

} // namespace
