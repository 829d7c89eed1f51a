/*
 * Checks the content of the statistics reports and the moment they are sent. A local HTTP server
 * collects the posts of a real controller, and the tests read them back as one list of reports.
 * What a report says comes from three sources: the arguments of the call, the context that the
 * controller asks for, and the named values stored with `setStatsData`. Reading the reports
 * removes them from the server, so each check only sees what has arrived since the one before.
 */
#include "services/StatsController.h"

#include "codec/Hash.h"
#include "codec/Json.h"
#include "managers/StorageManager.h"
#include "services/FunnelController.h"
#include "single/GameTest.h"
#include "single/LocalServer.h"

#include <httplib.h>
#include <mutex>
#include <thread>

namespace {

/// A statistics server that stores the requests it receives.
class StatisticsServer : public LocalServer {
public:
    StatisticsServer()
    {
        // The handler runs on a thread of the server, so the list is shared with the test thread
        // and needs the lock. A post is stored even if the answer is an error, which lets tests
        // see refused batches.
        http.Post("/postStat", [this](const httplib::Request& request, httplib::Response& answer) {
            const std::lock_guard lock(_mutex);
            _posts.push_back(request.params);
            answer.status = status;
        });
        http.set_keep_alive_max_count(1); // otherwise `stop` waits for open connections
        open();
    }
    // The server must be closed here, while the mutex and the list that its handler uses still
    // exist. In the destructor of the base class they would already be destroyed.
    ~StatisticsServer() { close(); }
    std::vector<httplib::Params> takePosts()
    {
        // Taking the list leaves an empty one behind, so no post is returned twice.
        const std::lock_guard lock(_mutex);
        return std::exchange(_posts, {});
    }

    // Tests change this while the server thread may read it, hence the atomic.
    std::atomic<int> status = 200;

private:
    std::mutex _mutex;
    std::vector<httplib::Params> _posts;
};

struct StatsControllerTest : GameTest {
    StatisticsServer statisticsServer;
    // The controller gets this through a callback, so a change applies to the following reports.
    // Values stay set until a test changes them, also those of earlier steps in the same test.
    StatsContext statsContext;
    // Declared last and therefore destroyed first, because its callback reads `statsContext`.
    std::unique_ptr<StatsController> stats;

    void SetUp() override
    {
        GameTest::SetUp();
        stats = std::make_unique<StatsController>("test", [this] { return statsContext; });
        connect(*stats);
    }
    // Without these addresses a controller sends nothing, so each controller that a test uses has
    // to be connected.
    void connect(StatsController& controller)
    {
        controller.initStats(statisticsServer.address() + "/getToken", statisticsServer.address() + "/postStat");
    }
    /// Returns all reports that have arrived since the last call.
    std::vector<Value> reports()
    {
        run->play(1);
        std::vector<Value> all;
        for (const auto& post : statisticsServer.takePosts()) {
            // One post carries a JSON list of reports in its `data` field. The lists are joined in
            // the order of arrival, and unreadable data counts as no reports.
            const Value batch = Json::read(post.find("data")->second).value_or(Value());
            all.insert(all.end(), batch.items().begin(), batch.items().end());
        }
        return all;
    }
    /// Returns the report that has arrived since the last call, and checks that there is only one.
    Value report()
    {
        const auto all = reports();
        EXPECT_EQ(all.size(), 1u);
        return all.empty() ? Value() : all[0];
    }
    // The reports that wait to be sent are part of the user data in the local storage.
    static Value storedReports() { return StorageManager::current().getUserData()["awsStats"]; }
};

// Compares only the fields named in `json`; others in the record are ignored. Values are compared
// as JSON text, so the number 2 differs from the text "2", and nested objects must match
// completely.
void expectFields(const Value& record, const char* json)
{
    const Value expected = Json::read(json).value();
    for (const auto [key, value] : expected.members()) {
        // Tells a missing field from one that is null, which the comparison of the texts might not
        // do.
        EXPECT_TRUE(record.has(key)) << key;
        EXPECT_EQ(Json::write(record[key]), Json::write(value)) << key;
    }
}

TEST_F(StatsControllerTest, guests_sign_with_the_token_null)
{
    stats->ratingStat(true);
    run->play(1);
    const auto posts = statisticsServer.takePosts();
    ASSERT_EQ(posts.size(), 1u);
    const auto field = [&](const char* name) { return posts[0].find(name)->second; };
    EXPECT_EQ(field("userId"), run->userId());
    EXPECT_EQ(field("token"), "null");
    // The hash covers the token followed by the user id, and for a guest the token is the word
    // "null".
    EXPECT_EQ(field("hash"), Hash::hex(Hash::md5("null" + run->userId())));
}

TEST_F(StatsControllerTest, reports_wait_for_the_network_and_are_sent_once)
{
    run->command("network off");
    stats->ratingStat(true);
    EXPECT_TRUE(reports().empty());
    EXPECT_EQ(storedReports().size(), 1u);

    run->command("network on");
    // The server now refuses each batch but still records it, so the next reports can be checked
    // although they were answered with an error.
    statisticsServer.status = 500;
    stats->clickStat(3, "empty_clicks", 7);
    EXPECT_TRUE(reports().empty()) << "reports about clicks are only sent together with others";
    stats->ratingStat(false);
    const auto sent = reports();
    // The second rating takes along the one stored without a network and the waiting click report,
    // in the order in which they were made.
    ASSERT_EQ(sent.size(), 3u);
    // The flag describes the moment when the report was made, so it stays true although the
    // network is back.
    expectFields(sent[0], R"({"type": "rating", "rated": true, "offline": true})");
    expectFields(sent[1], R"({"type": "click_stats", "click_count": 7, "round_hash": null, "offline": false})");

    stats->sendStatsEvents();
    EXPECT_TRUE(reports().empty()) << "a refused batch is not repeated";
}

TEST_F(StatsControllerTest, both_statistics_services_share_the_stored_reports)
{
    // The controller of the fixture must not take part, since it would use the same stored
    // reports.
    stats.reset();
    StatsController &main = StatsController::current(), &promotion = Context::xPromoStatsController();
    EXPECT_EQ(main.name(), "default");
    EXPECT_EQ(promotion.name(), "xPromo");
    connect(main);
    // This report waits in the shared storage, as clicks are only sent together with others. Later
    // it leaves with the cross-promotion report.
    main.clickStat(1, "empty_clicks", 1);
    StatsController::xPromoStat("other", "in_game");
    EXPECT_TRUE(reports().empty()) << "without an address, cross-promotion isn't reported";
    connect(promotion);
    StatsController::xPromoStat("other", "in_game");
    const auto sent = reports();
    // The two are the click and the second cross-promotion report. The first one, made without an
    // address, was dropped and not kept for later.
    ASSERT_EQ(sent.size(), 2u);
    EXPECT_TRUE(sent[0]["type"] == "click_stats");
    EXPECT_TRUE(sent[1]["dst_game"] == "other");
    EXPECT_FALSE(sent[0]["session_id"] == sent[1]["session_hash"]);
}

TEST_F(StatsControllerTest, there_is_only_one_ping_timer)
{
    const auto pingEvery = [](const Value& seconds) {
        Context::registerConfig(Value::record({{"ONLINE_USER_PING", seconds}}));
    };
    // Without a configured interval, pinging doesn't start at all.
    pingEvery({});
    stats->startOnlinePinging();
    EXPECT_TRUE(reports().empty());

    pingEvery(60);
    stats->startOnlinePinging();
    // The first start reports at once. The second must neither report again nor add a timer.
    stats->startOnlinePinging();
    auto sent = reports();
    ASSERT_EQ(sent.size(), 1u);
    expectFields(sent[0], R"({"type": "log_online_users", "initialLogin": true, "isGuest": true})");
    run->play(120);
    sent = reports();
    // One timer of 60 seconds gives two pings in 120 seconds; two timers would give four.
    ASSERT_EQ(sent.size(), 2u);
    expectFields(sent[1], R"({"initialLogin": false})");
}

TEST_F(StatsControllerTest, statistics_data_is_stored_by_name)
{
    stats->setStatsData("levelNo", 4);
    // An empty value counts as not set, so the default of 5 is returned below.
    stats->setStatsData("movesAdded", Value());
    stats->setStatsData("other", 1);
    EXPECT_EQ(stats->getStatsData("movesAdded", 5).integer(), 5);
    // The list names what to keep, not what to remove: `levelNo` survives and `other` is gone.
    // Unknown names do no harm.
    stats->clearStatsData({"levelNo", "missing"});
    EXPECT_EQ(stats->getStatsData("levelNo").integer(), 4);
    EXPECT_TRUE(stats->getStatsData("other").isNone());
    stats->clearStatsData();
    stats->ratingStat(true);
    expectFields(report(), R"({"session_id": ""})");
}

TEST_F(StatsControllerTest, an_attempt_is_reported_at_its_start_and_end)
{
    statsContext = {.levelMode = "normal",
                    .attempts = 3,
                    .taskNames = "Easy - Green Gems",
                    .timeLeft = 12,
                    .isRigged = true,
                    .levelHasNeededItem = true};
    stats->setStatsData("movesAdded", 2);
    // The hash is set before the start is reported, so that the reports of the start and the end
    // can be matched by the same 32 characters.
    stats->setRoundHash();
    stats->levelStartStat(5);
    const Value start = report();
    expectFields(start, R"({"type": "attempts", "attempt_number": 3, "level_id": 5, "r": true, "em": false,
        "mode_task": "Easy - Green Gems", "movesAdded": 2, "poi_time": -1,
        "additional_data": {"zone_items_completed": false, "has_needed_item": true}})");
    EXPECT_FALSE(start.has("event_type"));
    EXPECT_EQ(start["round_hash"].text().size(), 32u);

    stats->levelFailedStat({.levelNo = 5, .ending = "endTimeOut", .wasNearlyWon = true, .tilesLeft = 8});
    const Value end = report();
    // The start reports the 3 attempts of the context, the end reports one more, as this attempt
    // is then over. `tilesLeft` appears as `num_bubbles`, and `wasNearlyWon` as `is_fuuu`.
    expectFields(end, R"({"type": "fail_reason", "attempt_number": 4, "fail_id": "endTimeOut", "is_fuuu": true,
        "time_left": 12, "num_bubbles": 8, "mode": "normal", "movesAdded": 2})");
    EXPECT_EQ(end["round_hash"].text(), start["round_hash"].text());

    // Without a time the report has -1 and not 0, which would mean that the time has run out.
    // Without a round hash it has null.
    statsContext.timeLeft.reset();
    stats->clearRoundHash();
    stats->levelCompleteStat({.levelNo = 5, .score = 900, .stars = 2});
    expectFields(report(), R"({"type": "moves_left", "attempt_number": 4, "time_left": -1, "score": 900,
        "stars_ach": 2, "movesAdded": 0, "round_hash": null})");
}

TEST_F(StatsControllerTest, a_level_is_reported_for_only_one_event)
{
    statsContext.merchant = {.type = "merchant", .id = "9", .step = 2, .includesCurrentLevel = true, .secondsLeft = 50};
    stats->levelStartStat(5);
    expectFields(report(), R"({"event_type": "merchant", "event_id": "9", "event_step": "2", "attempt_number": 1,
        "additional_data": {"zone_items_completed": false, "has_needed_item": false,
        "event_expires_in_x_seconds": 50}})");

    // The merchant is still set, so this also checks the precedence: the live event replaces it,
    // and its own attempts and task names are reported.
    statsContext.liveOp = {.type = "regatta", .id = "7", .step = 3, .taskNames = "regatta - All Tiles", .attempts = 6};
    stats->levelStartStat(5);
    expectFields(report(), R"({"event_type": "regatta", "attempt_number": 6, "mode_task": "regatta - All Tiles"})");
    // Buying lives doesn't belong to an attempt, so the number is 0 although the event has 6
    // attempts.
    stats->helperStat({.helper = "lifeRefill", .cost = 10, .isLivesPurchase = true});
    expectFields(report(), R"({"event_type": "regatta", "attempt_number": 0,
        "additional_data": {"tiles_left": 0, "time_left": 0}})");

    // All three events are now set, and the endless levels win over the other two.
    statsContext.endlessLevels = {.type = "endgame", .id = "2", .step = 1, .includesCurrentLevel = true, .attempts = 4};
    stats->levelStartStat(5);
    expectFields(report(), R"({"event_type": "endgame", "attempt_number": 4, "additional_data": null})");
}

TEST_F(StatsControllerTest, boosters_are_reported_with_the_level_in_the_statistics_data)
{
    statsContext.tilesLeft = 30;
    // An amount of 0 is reported as a quantity of 1. The level is 0 and `afterPurchase` is true as
    // long as the statistics data doesn't say otherwise.
    stats->helperStat({.helper = "bomb1", .cost = 15, .amount = 0, .isOutOfMoves = true, .isTimeTileMatched = false});
    expectFields(report(), R"({"type": "helper", "quantity": 1, "level_id": 0, "oom": true, "afterPurchase": true,
        "additional_data": {"tiles_left": 30, "time_left": -1, "matched": false}})");
    stats->setStatsData("levelNo", 8);
    stats->setStatsData("buyAfterCoinsPurchase", false);
    // For these two helpers the additional data stays empty, although the context still has 30
    // tiles left.
    for (const char* helper : {"infinityTime", "extra_chest2"}) {
        stats->helperStat({.helper = helper, .cost = 15, .amount = 3});
        expectFields(report(), R"({"quantity": 3, "level_id": 8, "afterPurchase": false, "additional_data": {}})");
    }
    // The amount is a change of -1 here, but the report has it without the sign.
    stats->itemTransactionStat("item7", 20, -1);
    expectFields(report(), R"({"helper_id": "POI_buy_item", "additional_data": {"item_name": "item7", "amount": 1}})");
}

TEST_F(StatsControllerTest, rewards_are_reported_with_their_type_of_currency)
{
    statsContext.liveOp = {.type = "regatta", .id = "7"};
    const auto liveOp = [this](const char* reward) { stats->awardLiveOpStat(Json::read(reward).value(), 3); };
    // The awards are wrapped in functions so that each is made only when its turn comes, and its
    // report can be read alone. The same name can have different types: `subscribe` is a type of
    // its own from the merchant but a booster from a treasure. The names of the event's energy are
    // built from the event type, here `regatta`.
    const struct {
        std::function<void()> award;
        const char *type, *name;
        int value;
    } cases[] = {
        {[&] { stats->awardStat("cash", 5, "purchase"); }, "hard", "cash", 5},
        {[&] { stats->awardStat("life", 1, "daily_bonus"); }, "lives", "lives", 1},
        {[&] { stats->awardStat("bomb", 2, "daily_bonus"); }, "booster", "bomb", 2},
        {[&] { stats->awardMerchantStat("subscribe", 1); }, "subscribe", "subscribe", 1},
        {[&] { stats->awardTreasureStat("subscribe", 1, 2, 3); }, "booster", "subscribe", 1},
        {[&] { stats->sequentialRewardStat("time", 4); }, "time", "time", 4},
        {[&] { stats->awardSubscriptionStat("coins_per_day_subscribe", "coins", 50, 7); }, "subscribe", "hard", 50},
        {[&] { stats->awardStatLevelWon(30); }, "hard", "coins", 30},
        {[&] { liveOp(R"({"name": "life", "amount": 2})"); }, "lives", "lives", 2},
        {[&] { liveOp(R"({"name": "life", "unlimitedFor": 60})"); }, "unlimitedLives", "unlimitedLives", 60},
        {[&] { liveOp(R"({"name": "liveops_life", "amount": 1})"); }, "regatta_energy", "regatta_energy", 1},
        {[&] { liveOp(R"({"name": "liveops_life", "unlimitedFor": 9})"); }, "regatta_energy_unlimited",
         "regatta_energy_unlimited", 9},
    };
    for (const auto& [award, type, name, value] : cases) {
        award();
        const Value sent = report();
        EXPECT_EQ(sent["currency_type"].text(), type) << name;
        EXPECT_EQ(sent["currency_name"].text(), name) << type;
        EXPECT_EQ(sent["currency_val"].integer(), value) << name;
    }
    // An amount of zero, an empty name or an empty reward must not produce a report.
    stats->awardStat("coins", 0, "purchase");
    stats->awardStat("", 5, "purchase");
    stats->awardMerchantStat("coins", 0);
    stats->awardTreasureStat("", 5, 1, 1);
    stats->sequentialRewardStat("coins", 0);
    stats->awardSubscriptionStat("", "coins", 5, 7);
    stats->awardLiveOpStat({}, 3);
    EXPECT_TRUE(reports().empty());
}

TEST_F(StatsControllerTest, the_start_and_the_end_of_events_are_reported)
{
    statsContext.endlessLevels = {.type = "endgame", .id = "4", .levels = 5, .levelsLeft = 5, .setNo = 4};
    // The empty argument means that it is unknown whether the event was completed, which is
    // reported as null and not as false.
    stats->specialEventsStat("start", {});
    expectFields(report(), R"({"type": "special_events", "event_id": "4", "completed": null, "expiry_timestamp": null,
        "total_levels": 5, "num_levels_left": 5, "set_num": 4, "server": false, "reason": ""})");
    // This event comes from the argument and not from the context, where the endless levels are
    // still set.
    stats->liveOpsSpecialEventsStat("end", true, {});
    EXPECT_TRUE(reports().empty()) << "without an event there is no report";
    stats->liveOpsSpecialEventsStat("end", true, {.type = "regatta", .id = "7", .endTime = 1900000000});
    expectFields(report(), R"({"event_type": "regatta", "completed": true, "expiry_timestamp": 1900000000})");
}

TEST_F(StatsControllerTest, the_configuration_decides_which_funnel_steps_are_reported)
{
    // Each case needs its own step, because a step that was sent is remembered. Level 1 sends only
    // some of the steps, and level 2 also the panel of a house. Level 3 is not more detailed but
    // sends nothing for a won level, and without a setting the panel is reported as with level 2.
    const struct {
        Value verbosity;
        const char* step;
        bool isSent;
    } cases[] = {{0, "level1Won", false},
                 {1, "level5Won", true},
                 {1, "chestPanelClaim3", true},
                 {1, FunnelController::FUNNEL_SELECTED_LOCALE, false},
                 {1, "poi2WonPanel_start", false},
                 {1, "afterLevel3ItemFlyAnim_start", false},
                 {2, "poi3WonPanel_start", true},
                 {3, "level7Won", false},
                 {Value(), "poi4WonPanel_start", true}};
    for (const auto& [verbosity, step, isSent] : cases) {
        Context::registerConfig(Value::record({{"FUNNEL_VERBOSITY", verbosity}}));
        // The result only tells that the step had not been sent before; it is also true if the
        // configuration suppresses the step. A suppressed step is not remembered, so the second
        // call returns true again, while a sent one then returns false.
        EXPECT_TRUE(FunnelController::funnel(step)) << step;
        EXPECT_EQ(FunnelController::hasSentFunnel(step), isSent) << step;
        EXPECT_EQ(FunnelController::funnel(step), !isSent) << step << ", again";
        // Both calls together may give one report at most.
        EXPECT_EQ(reports().size(), isSent ? 1u : 0u) << step;
    }
}

} // namespace
