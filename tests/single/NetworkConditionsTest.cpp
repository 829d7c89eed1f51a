// The start of the game on every kind of network: for new players, and for guests and members whom the device knows.
// Some have unsent calls, and some starts are killed.
#include "MapPlayer.h"
#include "Progress.h"
#include "events/OpenPanelEvent.h"
#include "managers/StorageManager.h"
#include "model/DailyBonusModel.h"
#include "model/LivesModel.h"
#include "model/ProductsModel.h"
#include "services/CallsMap.h"
#include "single/GameTest.h"
#include "single/PlayerSummary.h"
#include "view/alerts/ServerErrorAlert.h"
#include "view/screens/MapScreen.h"

namespace {

struct NetworkConditionsTest : testing::Test {
    static constexpr double MAX_WAIT_SECONDS = 100; // after which a test stops waiting and fails

    TestFolder folder;
    GameServer server{SERVER_OPTIONS};
    std::unique_ptr<GameRun> run;

    void startOn(const std::string& network)
    {
        run.reset();
        run = std::make_unique<GameRun>(server.address(), folder);
        run->command("network " + network);
    }
    void kill() { GameRun::kill(run, folder); }

    /// A guest has won some levels on this device.
    void SetUp() override
    {
        startOn("on");
        run->play(6);
        for (int level = 1; level <= DailyBonusModel::MIN_LEVEL; ++level) {
            UserModel::current().saveUserScore("endSuccess", {.levelNo = level, .score = 500, .stars = 1});
        }
        run->play(2);
    }
    void signIn()
    {
        CallsMap::current().loginUser();
        run->play(6);
    }
    /// Adds coins offline, so that the call still has to be sent at the next start.
    void addUnsentCoins(int coins)
    {
        run->command("network off");
        UserModel::current().addCoins(coins);
        run->play(1);
    }

    static bool isOnMap()
    {
        const auto* map = ScreensManager::currentScreenAs<MapScreen>();
        return map && map->isShow();
    }
    /// Plays until the condition holds and returns the seconds. Taps "Just play" if the start screen asks.
    double secondsUntil(const std::function<bool()>& end)
    {
        constexpr double STEP_SECONDS = 0.25;
        double seconds = 0;
        for (; !end() && seconds < MAX_WAIT_SECONDS; seconds += STEP_SECONDS) {
            if (run->isOnScreen("Just play"))
                run->tap("Just play");
            run->play(STEP_SECONDS);
        }
        return seconds;
    }
    static bool isEverythingLoaded()
    {
        return LoadController::IS_ENDPOINT_INITED && ProductsModel::current().paymentsServiceReady() &&
               DailyBonusModel::current().freeSpin() && !ServiceCaller::current().hasCallsInQueue();
    }
    std::string serverSummary() const { return summarize(server.playerRecord(GameRun::userId())); }
};

constexpr const char* NETWORKS[] = {"on", "off", "deaf", "silent", "slow 3", "slow 8", "slow 20"};

TEST_F(NetworkConditionsTest, a_known_player_soon_comes_to_the_map_and_loses_nothing)
{
    constexpr double MAX_SECONDS_TO_MAP = 6, MAX_LOADING_SECONDS = 20;
    for (const bool isMember : {false, true}) {
        if (isMember)
            signIn();
        for (const char* network : NETWORKS)
            for (const bool doCallsWait : {false, true}) {
                SCOPED_TRACE(std::string(isMember ? "member, " : "guest, ") + network +
                             (doCallsWait ? ", calls wait" : ""));
                const int coins = UserModel::current().coins();
                if (doCallsWait)
                    addUnsentCoins(30);
                startOn(network);
                EXPECT_LE(secondsUntil(isOnMap), MAX_SECONDS_TO_MAP);
                UserModel::current().addCoins(5);
                run->play(10);
                run->command("network on");
                EXPECT_LE(secondsUntil(isEverythingLoaded), MAX_LOADING_SECONDS);
                EXPECT_TRUE(isOnMap());
                EXPECT_EQ(UserModel::current().coins(), coins + (doCallsWait ? 35 : 5));
                EXPECT_EQ(deviceSummary(), serverSummary());
            }
    }
}

/// The player has won nearly all levels, and the server has newer music than the game.
TEST_F(NetworkConditionsTest, a_short_visit_transfers_little_data)
{
    constexpr int LEVEL = 2500;
    constexpr int64_t MAX_BYTES = 50'000;
    server.changeGameStartResponses(Value::record({{"revisions", Value::record({{"soundsRev", 2}})}}));
    Progress::winLevelsUpTo(LEVEL - 1);
    run->play(6);
    for (int visit = 0; visit < 3; ++visit) {
        const int64_t before = server.trafficBytes();
        startOn("on");
        run->play(6);
        LevelPlayer player([this](double seconds) { run->play(seconds); });
        ASSERT_TRUE(player.openLevel(LEVEL));
        run->play(20);
        if (visit > 0) // the first visit downloads the music
            EXPECT_LT(server.trafficBytes() - before, MAX_BYTES) << visit;
    }
}

/// Every response takes at least eight seconds, and the network does not get better.
TEST_F(NetworkConditionsTest, late_responses_are_used_as_well)
{
    const int coins = UserModel::current().coins();
    addUnsentCoins(30);
    startOn("slow 8");
    secondsUntil(isOnMap);
    UserModel::current().addCoins(5);
    EXPECT_LE(secondsUntil(isEverythingLoaded), 60);
    EXPECT_EQ(UserModel::current().coins(), coins + 35);
    EXPECT_EQ(deviceSummary(), serverSummary());
}

/// The player is offline and leaves the game for a moment again and again.
TEST_F(NetworkConditionsTest, calls_from_between_many_absences_are_sent_at_once)
{
    constexpr int ABSENCES = 14;
    run->command("network off");
    for (int absence = 0; absence < ABSENCES; ++absence) {
        UserModel::current().addCoins(1);
        run->play(1);
        run->stayInBackground(absence < ABSENCES / 2 ? 5 : 60);
    }
    startOn("slow 1");
    EXPECT_LE(secondsUntil(isEverythingLoaded), 5);
    EXPECT_EQ(deviceSummary(), serverSummary());
}

/// Each case starts the game on one network, which changes to another one after some seconds.
TEST_F(NetworkConditionsTest, the_network_may_change_during_the_start)
{
    const struct {
        const char *before, *after;
    } changes[] = {{"silent", "on"},  {"on", "silent"},   {"off", "silent"}, {"silent", "off"},
                   {"slow 3", "off"}, {"deaf", "slow 3"}, {"off", "on"},     {"on", "off"}};
    int coins = UserModel::current().coins();
    for (const auto& [before, after] : changes)
        for (const double moment : {0.1, 2.5, 4.1}) {
            SCOPED_TRACE(std::string(before) + ", " + after + " after " + std::to_string(moment) + " s");
            addUnsentCoins(7);
            startOn(before);
            run->play(moment);
            run->command(std::string("network ") + after);
            EXPECT_LE(secondsUntil(isOnMap), 7);
            run->play(3);
            run->command("network on");
            EXPECT_LE(secondsUntil(isEverythingLoaded), 35);
            EXPECT_EQ(UserModel::current().coins(), coins += 7);
            EXPECT_EQ(deviceSummary(), serverSummary());
        }
}

/// The player goes on playing while the record is requested, so the response is out of date. The next request may fail.
TEST_F(NetworkConditionsTest, playing_while_the_record_is_loaded_loses_nothing)
{
    for (int seconds = 1; seconds <= 8; ++seconds) {
        SCOPED_TRACE("off after " + std::to_string(seconds) + " s");
        startOn("silent");
        secondsUntil(isOnMap);
        run->command("network slow 3");
        Context::dispatcher().send(UserEvent::SYNCHRONIZE_WITH_SERVER);
        for (int half = 0; half < 2 * seconds; ++half) {
            UserModel::current().addCoins(1);
            run->play(0.5);
        }
        run->command("network off");
        run->play(2);
        run->command("network on");
        EXPECT_LE(secondsUntil(isEverythingLoaded), 35);
        EXPECT_EQ(deviceSummary(), serverSummary());
    }
}

TEST_F(NetworkConditionsTest, a_killed_start_neither_loses_nor_repeats_calls)
{
    int coins = UserModel::current().coins();
    for (const char* network : NETWORKS)
        for (const double moment : {0.05, 3., 4.2}) {
            SCOPED_TRACE(std::string(network) + ", killed after " + std::to_string(moment) + " s");
            addUnsentCoins(7);
            startOn(network);
            run->play(moment);
            kill();
            startOn("on");
            EXPECT_LE(secondsUntil(isEverythingLoaded), 10);
            EXPECT_EQ(UserModel::current().coins(), coins += 7);
            EXPECT_EQ(deviceSummary(), serverSummary());
        }
}

/// New players need an account from the server. Their assets are loaded meanwhile.
TEST_F(NetworkConditionsTest, a_new_player_can_begin_after_the_first_response)
{
    const struct {
        const char* network;
        double longest;
    } cases[] = {{"on", 3}, {"slow 3", 5}, {"slow 8", 10}, {"slow 20", 22}};
    for (const auto& [network, longest] : cases) {
        const TestFolder device;
        run.reset();
        run = std::make_unique<GameRun>(server.address(), device);
        run->command(std::string("network ") + network);
        run->play(2.5);
        EXPECT_TRUE(LoadController::ASSETS_LOADED) << network;
        double seconds = 2.5;
        for (; !run->isOnScreen("Just play") && seconds < MAX_WAIT_SECONDS; seconds += 0.25)
            run->play(0.25);
        EXPECT_LE(seconds, longest) << network;
        EXPECT_TRUE(run->userId().starts_with("GUEST")) << network;
        EXPECT_EQ(UserModel::current().coins(), 500) << network;
    }
}

TEST_F(NetworkConditionsTest, a_new_player_without_a_network_sees_an_alert_and_can_try_again)
{
    const TestFolder device;
    run.reset();
    run = std::make_unique<GameRun>(server.address(), device);
    run->command("network off");
    run->play(6);
    const auto* alert = PopUpManager::current().getPanel<ServerErrorAlert>();
    ASSERT_TRUE(alert);
    EXPECT_EQ(alert->initObj.as<ServerErrorInit>().error, "alert_serverError_offline");
    run->command("network on");
    run->tap("okButton");
    run->play(4);
    EXPECT_TRUE(run->isOnScreen("Just play"));
}

/// In some cases the game is restarted between the failed request and the next one.
TEST_F(NetworkConditionsTest, a_new_player_can_begin_on_a_slow_network_after_a_failed_request)
{
    for (const bool isStartedAnew : {false, true})
        for (const char* network : {"slow 5", "slow 20"}) {
            SCOPED_TRACE(std::string(network) + (isStartedAnew ? ", started anew" : ""));
            const TestFolder device;
            run.reset();
            run = std::make_unique<GameRun>(server.address(), device);
            run->command("network off");
            run->play(6);
            if (isStartedAnew) {
                run.reset();
                run = std::make_unique<GameRun>(server.address(), device);
            }
            run->command(std::string("network ") + network);
            run->tap("okButton");
            double seconds = 0;
            for (; !run->isOnScreen("Just play") && seconds < MAX_WAIT_SECONDS; seconds += 0.25)
                run->play(0.25);
            EXPECT_LE(seconds, 22);
            EXPECT_FALSE(PopUpManager::current().getPanel<ServerErrorAlert>());
        }
}

/// Nothing can be stored, so each start would begin from scratch, and the player would not know why. The alert needs
/// texts, which come after the server's first response.
TEST_F(NetworkConditionsTest, an_alert_reports_a_full_device_once)
{
    const auto isTold = [] {
        const auto* alert = PopUpManager::current().getPanel<ServerErrorAlert>();
        return alert && alert->initObj.as<ServerErrorInit>().error == "alert_fullDevice_body";
    };
    for (const char* network : {"on", "slow 1", "slow 3"}) {
        SCOPED_TRACE(network);
        const TestFolder device;
        std::filesystem::create_directories(device.path() + "/" + SetupMap::STORAGE_NAME + "/in the way");
        run.reset();
        run = std::make_unique<GameRun>(server.address(), device);
        run->command(std::string("network ") + network);
        run->play(1);
        EXPECT_LE(secondsUntil(isTold), 10);
        run->play(1);
        EXPECT_TRUE(run->tap("okButton"));
        run->play(10);
        EXPECT_FALSE(isTold());
        EXPECT_TRUE(MapPlayer([this](double seconds) { run->play(seconds); }).playUntil([] {
            return GameRun::screenName() == ScreensMap::GAME_SCREEN;
        }));
    }
}

} // namespace
