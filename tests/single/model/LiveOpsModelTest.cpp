#include "model/LiveOpsModel.h"

#include "codec/Json.h"
#include "events/LiveOpsEvent.h"
#include "managers/StorageManager.h"
#include "model/LevelsModel.h"
#include "single/GameTest.h"

namespace {

constexpr int HOUR = 3600, DAY = 24 * HOUR;

struct LiveOpsModelTest : GameTest {
    LiveOpsModel& events() { return LiveOpsModel::current(); }
    int64_t now() const { return ServerClock::current().now(); }

    /// An event that the player has joined, or can join: six levels, with chests at 3 and 6.
    Value event(int id, const char* category, const char* type, bool isJoined, int64_t start = 0) const
    {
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
    std::string ids() const
    {
        std::string all;
        for (const Ref<LiveOpVO>& op : LiveOpsModel::current().getOpsByType(""))
            all += std::to_string(op->event_id) + " ";
        return all;
    }
    LiveOpVO& play(const char* type)
    {
        load({event(1, "regatta", type, true)});
        events().setCurrentOpVO(events().getOpByEventId(1));
        return *events().currentOpVO();
    }
    static void win(LiveOpVO& op, int upTo)
    {
        for (int id = 1; id <= upTo; ++id)
            op.updateCell(id, {0, 0, 0, 0, 0, 0, 1});
    }
};

TEST_F(LiveOpsModelTest, of_a_theme_one_event_runs)
{
    const auto regatta = [this](int id, bool isJoined) { return event(id, "regatta", "regular", isJoined); };
    const struct {
        std::vector<Value> records;
        const char* kept;
    } cases[] = {
        {{regatta(1, false), regatta(2, true)}, "2 "},
        {{regatta(1, true), regatta(2, false)}, "1 "},
        {{regatta(1, true), regatta(2, true)}, "1 "},
        {{regatta(1, false), regatta(2, false)}, "1 2 "},
        {{event(1, "regatta", "regular", true, -2 * HOUR), regatta(2, true)}, "1 2 "},
        {{event(1, "a", "training", true), event(2, "b", "counter", true), event(3, "c", "regular", true)}, "3 1 2 "}};
    for (const auto& [records, kept] : cases) {
        Value list = Value::list();
        for (const Value& record : records)
            list.add(record);
        events().loadData(Value::record({{"liveOps", list}}));
        EXPECT_EQ(ids(), kept);
    }
    events().loadData(Value::record());
    EXPECT_EQ(ids(), "3 1 2 ") << "nothing was said of events";
    load({Value::record({{"event_id", 9}, {"optin", true}}), Value("damaged"), regatta(4, true)});
    EXPECT_EQ(ids(), "4 ") << "no event without levels";
}

TEST_F(LiveOpsModelTest, times_are_told_in_words)
{
    const std::pair<int64_t, const char*> cases[] = {
        {-5, "0"},        {7, "0:07"},       {605, "10:05"},          {HOUR - 1, "59:59"},     {2 * HOUR - 1, "1 hour"},
        {HOUR, "1 hour"}, {DAY, "23 hours"}, {36 * HOUR, "35 hours"}, {3 * DAY - 1, "2 days"}, {10 * DAY, "9 days"}};
    for (const auto& [seconds, text] : cases)
        EXPECT_EQ(LiveOpsModel::formatTime(seconds), text);
    for (const int64_t whole : {2 * HOUR, DAY, 4 * DAY, 14 * DAY})
        EXPECT_EQ(LiveOpsModel::formatTime(whole), LiveOpsModel::formatTime(whole - 1)) << "it would change at once";
}

TEST_F(LiveOpsModelTest, time_runs_for_whoever_has_joined)
{
    load({event(1, "regatta", "regular", true), event(2, "fair", "regular", false)});
    run->play(60);
    EXPECT_NEAR(events().getOpByEventId(1)->timeToOut(), HOUR - 60, 1);
    EXPECT_EQ(events().getOpByEventId(2)->timeToOut(), HOUR - 60) << "the time to join passes, too";
}

/// A journey leads back to the first level of its stage, unless the level is won.
TEST_F(LiveOpsModelTest, a_stage_begins_anew)
{
    LiveOpVO& op = play("training");
    win(op, 5);
    EXPECT_EQ(op.getCurrentStageNo(), 2);
    EXPECT_EQ(op.getLevelsForStage().size(), 3);
    EXPECT_EQ(events().resetToLevel(), 4);
    op.clearStage();
    EXPECT_EQ(op.maxCompletedLevel(), 3);
    op.clearStage();
    EXPECT_EQ(op.maxCompletedLevel(), 3) << "the chest stays";
    op.updateCell(6, {LiveOpVO::RESET_NO, 0, 0, 0, 0, 0, 1});
    EXPECT_EQ(op.maxCompletedLevel(), 6);

    LiveOpVO& festival = [this]() -> LiveOpVO& {
        events().setCurrentOpVO(nullptr);
        return play("regular");
    }();
    win(festival, 5);
    festival.clearStage();
    EXPECT_EQ(festival.maxCompletedLevel(), 5);
    EXPECT_EQ(festival.getLevelsForStage().size(), 6);
}

TEST_F(LiveOpsModelTest, the_same_step_meets_the_same_level)
{
    const auto draw = [this] {
        EXPECT_TRUE(events().generateCurrentLevel());
        return std::pair(events().currentLevelVO()->number, events().currentTask());
    };
    std::vector<std::pair<int, int>> road;
    LiveOpVO* op = &play("regular");
    for (int step = 1; step <= 6; ++step) {
        road.push_back(draw());
        EXPECT_EQ(draw(), road.back());
        win(*op, step);
    }
    EXPECT_GT(std::set(road.begin(), road.end()).size(), 3);
    EXPECT_FALSE(events().generateCurrentLevel()) << "there is no seventh";

    start(); // another day
    op = &play("regular");
    win(*op, 3);
    EXPECT_EQ(draw(), road[3]);
}

TEST_F(LiveOpsModelTest, whatever_the_weights_are_there_is_a_level)
{
    Value record = event(1, "regatta", "regular", true);
    for (const Value& level : record["data"]["levels"].items()) {
        level.set("difficultyProbability", Value::list({0, 0}));
        level.remove("taskProbability");
    }
    load({record});
    events().setCurrentOpVO(events().getOpByEventId(1));
    EXPECT_TRUE(events().generateCurrentLevel());
    EXPECT_EQ(events().currentTask(), 0);
}

/// The player signs in, or the network comes back, while an event is open.
TEST_F(LiveOpsModelTest, a_new_record_takes_the_place_of_the_old_one)
{
    play("regular");
    ASSERT_TRUE(events().generateCurrentLevel());
    const int level = events().currentLevelVO()->number;
    load({event(2, "fair", "regular", true), event(1, "regatta", "regular", true)});
    EXPECT_EQ(events().currentOpVO(), events().getOpByEventId(1));
    EXPECT_EQ(events().currentLevelVO()->number, level);

    load({event(2, "fair", "regular", true)});
    EXPECT_FALSE(events().currentOpVO());
    EXPECT_FALSE(events().currentLevelVO());
    events().setCurrentOpVO(events().getOpByEventId(2));
    EXPECT_EQ(events().currentOpVO()->event_id, 2) << "another one can be opened";
}

/// Events have the same names for all who play on a device.
TEST_F(LiveOpsModelTest, an_introduction_is_due_until_this_player_has_seen_it)
{
    const auto meet = [this] {
        load({event(1, "regatta", "regular", true)});
        return events().getOpByEventId(1);
    };
    meet()->showIntro = true; // he has just joined
    events().updateSO();
    EXPECT_TRUE(meet()->showIntro) << "the server tells of him anew";
    events().setIntroWasShown(1);
    EXPECT_TRUE(events().wasShown(1));
    StorageManager::current().setActiveUser("somebody");
    EXPECT_FALSE(meet()->showIntro);
    EXPECT_FALSE(events().wasShown(1));
}

TEST_F(LiveOpsModelTest, players_are_reminded_by_the_rules)
{
    const Value rules = *Json::read(R"([{"category": ["regatta"], "conditions": [
        {"event_level_range": [1, 2], "event_time_elapsed": [0, 600], "event_time_left": [0, 3600]},
        {"event_level_range": [1, 9], "event_time_elapsed": [0, 600], "event_time_left": [0, 3600]},
        {"event_level_range": [3, 9], "event_time_elapsed": [0, 600], "event_time_left": [0, 3600]}]},
        {"category": ["fair"]}])");
    events().loadGameData(Value::record({{"SHOW_EVENT_INTRO_PANEL_AFTER_STARTED", rules}}));
    load({event(1, "regatta", "regular", true)});
    EXPECT_EQ(events().getStartEvents().size(), 2);
    events().setIntroWasShown(1);
    EXPECT_TRUE(events().getStartEvents().empty()) << "once in a run";
}

} // namespace
