/*
 * Tests timed events from their arrival in a player record to their levels, stages and
 * introductions. A test builds event records relative to the server's time, loads them, and
 * usually makes one the current event before it asks for a level. Winning levels moves an event
 * forward, and the step reached decides which level and task come next. Several tests load the
 * records again or restart the game, to see what is restored from storage.
 */
#include "model/LiveOpsModel.h"

#include "codec/Json.h"
#include "events/LiveOpsEvent.h"
#include "managers/StorageManager.h"
#include "model/LevelsModel.h"
#include "single/GameTest.h"

namespace {

constexpr int HOUR = 3600, DAY = 24 * HOUR;

struct LiveOpsModelTest : GameTest {
    // Looks the model up at each call, so it also works after a test has restarted the game.
    LiveOpsModel& events() { return LiveOpsModel::current(); }
    int64_t now() const { return ServerClock::current().now(); }

    /// An event with six levels and chests after levels 3 and 6. Starts in `start` seconds; `isJoined`: the player
    /// takes part.
    Value event(int id, const char* category, const char* type, bool isJoined, int64_t start = 0) const
    {
        // The weights are equal, so no difficulty or task is preferred. A level has a chest if its
        // list of rewards isn't empty, here where the number is divisible by 3.
        Value levels = Value::list();
        for (int level = 1; level <= 6; ++level)
            levels.add(Value::record({{"difficultyProbability", Value::list({20, 20, 20, 20, 20})},
                                      {"taskProbability", Value::list({1, 1, 1})},
                                      {"rewards", level % 3 == 0 ? Value::list({Value::record()}) : Value::list()}}));
        return Value::record({{"event_id", id},
                              {"category", category},
                              {"type", type},
                              {"optin", isJoined},
                              {"event_start", now() + start},
                              {"event_end", now() + start + HOUR},
                              {"duration", HOUR},
                              {"seed", 17 + id},
                              {"data", Value::record({{"levels", levels}})}});
    }
    void load(std::initializer_list<Value> records)
    {
        events().loadData(Value::record({{"liveOps", Value::list(records)}}));
    }
    // Keeps the order of the model, so a comparison with this text also checks how the events are
    // sorted.
    std::string ids() const
    {
        std::string all;
        for (const Ref<LiveOpVO>& op : LiveOpsModel::current().getOpsByType(""))
            all += std::to_string(op->event_id) + " ";
        return all;
    }
    // The event always has the id 1, whatever its type. A test that opens a second type must
    // therefore close the first event before.
    LiveOpVO& openEvent(const char* type)
    {
        load({event(1, "regatta", type, true)});
        events().setCurrentOpVO(events().getOpByEventId(1));
        return *events().currentOpVO();
    }
    // Reports all levels from 1 on, including those that were won before, so it can be called with
    // a growing `lastLevel`.
    static void win(LiveOpVO& op, int lastLevel)
    {
        for (int id = 1; id <= lastLevel; ++id)
            op.updateLevelProgress(id, {0, 0, 0, 0, 0, 0, 1});
    }
};

TEST_F(LiveOpsModelTest, only_one_event_of_a_category_is_loaded)
{
    const auto regatta = [this](int id, bool isJoined) { return event(id, "regatta", "regular", isJoined); };
    // Of two running events in a category, the joined one stays, and the first one if both are
    // joined. If neither is joined, both stay. An event that began two hours ago and lasted one
    // hour is over, so it doesn't displace the other. In the last case the categories differ, so
    // all three stay, but the regular event moves to the front.
    const struct {
        std::vector<Value> records;
        const char* expectedIds;
    } cases[] = {
        {{regatta(1, false), regatta(2, true)}, "2 "},
        {{regatta(1, true), regatta(2, false)}, "1 "},
        {{regatta(1, true), regatta(2, true)}, "1 "},
        {{regatta(1, false), regatta(2, false)}, "1 2 "},
        {{event(1, "regatta", "regular", true, -2 * HOUR), regatta(2, true)}, "1 2 "},
        {{event(1, "a", "training", true), event(2, "b", "counter", true), event(3, "c", "regular", true)}, "3 1 2 "}};
    for (const auto& [records, expectedIds] : cases) {
        Value list = Value::list();
        for (const Value& record : records)
            list.add(record);
        events().loadData(Value::record({{"liveOps", list}}));
        EXPECT_EQ(ids(), expectedIds);
    }
    events().loadData(Value::record());
    EXPECT_EQ(ids(), "3 1 2 ") << "a record without events changes nothing";
    // The event that remains also shows that a new list replaces the three events loaded before.
    load({Value::record({{"event_id", 9}, {"optin", true}}), Value("damaged"), regatta(4, true)});
    EXPECT_EQ(ids(), "4 ") << "events without levels are ignored";
}

TEST_F(LiveOpsModelTest, times_are_formatted_in_the_largest_unit)
{
    // Parts of a unit are cut off, and a whole number of units counts as one second less. So 24
    // hours become 23 hours, and 36 hours become 35. Exactly one hour is the exception and stays
    // "1 hour", since a second less would be "59:59".
    const std::pair<int64_t, const char*> cases[] = {
        {-5, "0"},        {7, "0:07"},       {605, "10:05"},          {HOUR - 1, "59:59"},     {2 * HOUR - 1, "1 hour"},
        {HOUR, "1 hour"}, {DAY, "23 hours"}, {36 * HOUR, "35 hours"}, {3 * DAY - 1, "2 days"}, {10 * DAY, "9 days"}};
    for (const auto& [seconds, text] : cases)
        EXPECT_EQ(LiveOpsModel::formatTime(seconds), text);
    // A single hour is missing here because its text does change after one second.
    for (const int64_t whole : {2 * HOUR, DAY, 4 * DAY, 14 * DAY})
        EXPECT_EQ(LiveOpsModel::formatTime(whole), LiveOpsModel::formatTime(whole - 1))
            << "whole units look the same as a second later";
}

TEST_F(LiveOpsModelTest, time_runs_for_joined_events_and_for_events_that_can_be_joined)
{
    load({event(1, "regatta", "regular", true), event(2, "fair", "regular", false)});
    run->play(60);
    EXPECT_NEAR(events().getOpByEventId(1)->timeToOut(), HOUR - 60, 1);
    EXPECT_EQ(events().getOpByEventId(2)->timeToOut(), HOUR - 60) << "the time for joining also runs";
}

/// Training events begin their current stage again after a defeat, unless its last level is won.
TEST_F(LiveOpsModelTest, only_training_events_start_a_stage_again)
{
    LiveOpVO& op = openEvent("training");
    win(op, 5);
    // Levels 1 to 3 form the first stage and 4 to 6 the second. With 5 levels won, the player is
    // in stage 2, and a defeat takes him back to level 4, so only 1 to 3 remain won.
    EXPECT_EQ(op.getCurrentStageNo(), 2);
    EXPECT_EQ(op.getLevelsForStage().size(), 3);
    EXPECT_EQ(events().resetToLevel(), 4);
    op.resetCurrentStage();
    EXPECT_EQ(op.maxCompletedLevel(), 3);
    op.resetCurrentStage();
    EXPECT_EQ(op.maxCompletedLevel(), 3) << "levels before the chest stay won";
    // Levels 4 and 5 were reset and aren't won again here. The result is still 6, because the
    // highest level that was won counts.
    op.updateLevelProgress(6, {LiveOpVO::RESET_NO, 0, 0, 0, 0, 0, 1});
    EXPECT_EQ(op.maxCompletedLevel(), 6);

    LiveOpVO& regularEvent = [this]() -> LiveOpVO& {
        // Both events have the id 1, and an open event goes on with new data for its id. It is
        // closed first so that the regular event is opened afresh.
        events().setCurrentOpVO(nullptr);
        return openEvent("regular");
    }();
    win(regularEvent, 5);
    regularEvent.resetCurrentStage();
    EXPECT_EQ(regularEvent.maxCompletedLevel(), 5);
    // A regular event isn't divided at its chests, so its only stage has all six levels.
    EXPECT_EQ(regularEvent.getLevelsForStage().size(), 6);
}

TEST_F(LiveOpsModelTest, each_step_always_gets_the_same_level)
{
    const auto chooseLevelAndTask = [this] {
        EXPECT_TRUE(events().generateCurrentLevel());
        return std::pair(events().currentLevelVO()->number, events().currentTask());
    };
    std::vector<std::pair<int, int>> levels;
    LiveOpVO* op = &openEvent("regular");
    for (int step = 1; step <= 6; ++step) {
        levels.push_back(chooseLevelAndTask());
        // Choosing twice without a victory in between must give the same pair of level and task.
        EXPECT_EQ(chooseLevelAndTask(), levels.back());
        win(*op, step);
    }
    // At least 4 of the 6 pairs must differ. Otherwise a model that returns one fixed level would
    // pass this test.
    EXPECT_GT(std::set(levels.begin(), levels.end()).size(), 3);
    EXPECT_FALSE(events().generateCurrentLevel()) << "the event has no level 7";

    start(); // restarts the game
    op = &openEvent("regular");
    win(*op, 3);
    // After three victories the player is at step 4, which has the index 3 in the list from before
    // the restart.
    EXPECT_EQ(chooseLevelAndTask(), levels[3]);
}

TEST_F(LiveOpsModelTest, there_is_a_level_even_if_all_weights_are_missing_or_0)
{
    Value record = event(1, "regatta", "regular", true);
    // `set` and `remove` work through a const reference and change the data inside `record`, which
    // is loaded afterwards.
    for (const Value& level : record["data"]["levels"].items()) {
        level.set("difficultyProbability", Value::list({0, 0}));
        level.remove("taskProbability");
    }
    load({record});
    events().setCurrentOpVO(events().getOpByEventId(1));
    EXPECT_TRUE(events().generateCurrentLevel());
    EXPECT_EQ(events().currentTask(), 0);
}

/// A new player record can arrive while an event is open, for example after signing in.
TEST_F(LiveOpsModelTest, an_open_event_continues_with_the_data_of_a_new_player_record)
{
    openEvent("regular");
    ASSERT_TRUE(events().generateCurrentLevel());
    const int level = events().currentLevelVO()->number;
    // Event 1 is now in second place, so it has to be found by its id and not by its position.
    load({event(2, "fair", "regular", true), event(1, "regatta", "regular", true)});
    EXPECT_EQ(events().currentOpVO(), events().getOpByEventId(1));
    EXPECT_EQ(events().currentLevelVO()->number, level);

    load({event(2, "fair", "regular", true)});
    EXPECT_FALSE(events().currentOpVO());
    EXPECT_FALSE(events().currentLevelVO());
    events().setCurrentOpVO(events().getOpByEventId(2));
    EXPECT_EQ(events().currentOpVO()->event_id, 2) << "another event can be opened";
}

/// All players on a device see the same events, but the introduction is stored separately for each.
TEST_F(LiveOpsModelTest, an_introduction_is_pending_until_this_player_has_seen_it)
{
    const auto loadEvent = [this] {
        load({event(1, "regatta", "regular", true)});
        return events().getOpByEventId(1);
    };
    loadEvent()->showIntro = true; // the player has just joined the event
    // Stores the flag. The record that is loaded next doesn't contain it, so it can only come back
    // from storage.
    events().updateSO();
    EXPECT_TRUE(loadEvent()->showIntro) << "still pending after the event was loaded again";
    events().setIntroWasShown(1);
    EXPECT_TRUE(events().wasShown(1));
    StorageManager::current().setActiveUser("somebody");
    EXPECT_FALSE(loadEvent()->showIntro);
    EXPECT_FALSE(events().wasShown(1));
}

TEST_F(LiveOpsModelTest, getStartEvents_follows_the_rules_of_the_game_data)
{
    // The event has just begun and no level is won, so the player is at level 1 with 0 seconds
    // elapsed and 3600 left. The first two conditions fit and give two entries. The third begins
    // at level 3, and no event of the category "fair" is loaded.
    const Value rules = *Json::read(R"([{"category": ["regatta"], "conditions": [
        {"event_level_range": [1, 2], "event_time_elapsed": [0, 600], "event_time_left": [0, 3600]},
        {"event_level_range": [1, 9], "event_time_elapsed": [0, 600], "event_time_left": [0, 3600]},
        {"event_level_range": [3, 9], "event_time_elapsed": [0, 600], "event_time_left": [0, 3600]}]},
        {"category": ["fair"]}])");
    events().loadGameData(Value::record({{"SHOW_EVENT_INTRO_PANEL_AFTER_STARTED", rules}}));
    load({event(1, "regatta", "regular", true)});
    EXPECT_EQ(events().getStartEvents().size(), 2);
    events().setIntroWasShown(1);
    EXPECT_TRUE(events().getStartEvents().empty()) << "an introduction is only shown once in each run of the game";
}

} // namespace
