// A player without a network and with a wrong clock must end up with the same lives and energy as a player who is
// online.
#include "GameServer.h"
#include "TestFolder.h"
#include "app/Application.h"
#include "codec/Json.h"
#include "managers/MobileStorageManager.h"
#include "native/DebugCommands.h"
#include "service/ServiceCaller.h"
#include "time/Clock.h"

#include <atomic>
#include <gtest/gtest.h>

namespace {

constexpr int64_t MINUTE = 60, HOUR = 60 * MINUTE, DAY = 24 * HOUR, YEAR = 365 * DAY;

const char* const TABLES = R"({"CONFIG": {"FREE_LIFE_TIME": 1200}, "SERVER_NEW_PLAYER": {"lives": 4, "lifeSlots": 4},
    "SERVER_LIVE_OPS": [{"category": "training", "type": "training", "duration": 259200, "tier": 1, "lives": [5, 5, 0, 0],
                         "levels": [{"id": 1}]}]})";
// What the player should have at the end of `playOffline` with these tables.
constexpr double LIVES = 2, ENERGY = 2.5, FREE_LIVES_LEFT = 50 * MINUTE, MAX_LIVES = 4;

/// A run of the game, reduced to the classes that send calls to the server. The device's clock is `error` seconds
/// ahead.
struct DeviceRun : Owner {
    /// Sets the clock. A member of its own type, so that this happens before the next members read the clock.
    struct Clocks {
        Clocks(int64_t now, int64_t error, int boot)
        {
            Clock::current().setUnixTime((now + error) * 1000);
            Clock::current().setBootId(std::to_string(boot), now * 1000);
        }
    };
    Application application;
    Clocks clocks;
    MobileStorageManager storage{"store"};
    EventSender dispatcher;
    ServiceCaller caller{storage, [] { return false; }, dispatcher};

    DeviceRun(const std::string& server, const TestFolder& folder, int64_t now, int64_t error, int boot)
        : application({.isClockHeld = true, .writableFolder = folder.path()}), clocks(now, error, boot)
    {
        ServiceCaller::API_PATH = server;
        ServiceCaller::USE_MESSAGE_ID = true;
    }
    void signIn(const std::string& player) { storage.setActiveUser(player); }
};

enum ClockCorrection { BEFORE_PLAY, WHILE_PLAYING, BEFORE_THE_NETWORK, NEVER };

struct Case {
    int64_t absence, error;
    ClockCorrection clockCorrection;
    bool isRestarted;                // the device is rebooted before and after the offline run
    bool isOfEarlierVersion = false; // the offline run stores calls as an earlier version of the game did

    std::string name() const
    {
        static const char* const WHEN[] = {"before", "meanwhile", "after", "never"};
        return std::to_string(absence / HOUR) + " h away, the clock " + std::to_string(error / MINUTE) +
               " min ahead, corrected " + WHEN[clockCorrection] + (isRestarted ? ", restarted" : "");
    }
};

struct CallTimesTest : testing::Test {
    std::atomic<int64_t> now = 1'700'000'000;
    GameServer server{
        {.contentFolder = "build/content", .tableChanges = *Json::read(TABLES), .event = "training", .now = [this] {
             return now.load();
         }}};
    int playerCount = 0;

    void advance(DeviceRun& run, int64_t seconds)
    {
        Clock::current().advance(static_cast<double>(seconds) - 0.1);
        run.application.play(0.1);
        now += seconds;
    }
    /// The player goes online, is absent, and then plays offline: loses all lives and all energy, wins unlimited lives
    /// for an hour 40 minutes later, and is online again after another 10 minutes. Returns what the player has then.
    Value playOffline(const Case& each)
    {
        const TestFolder folder;
        const std::string player = "player" + std::to_string(++playerCount);
        server.createPlayer(player);
        int boot = 0;
        int64_t event = 0;
        const auto ask = [&](DeviceRun& run, const char* endpoint, const Value& params) {
            Value answer;
            run.caller.callAPI(run, endpoint, params, [&answer](const Value& value) { answer = value; });
            advance(run, 1);
            return answer;
        };
        {
            DeviceRun online(server.address(), folder, now, each.clockCorrection == BEFORE_PLAY ? each.error : 0, boot);
            online.signIn(player);
            const Value offered = ask(online, "single/initGame", {})["userData"]["liveOps"];
            for (const Value& one : offered.items())
                if (one["type"] == "training")
                    event = one["event_id"].integer();
            EXPECT_TRUE(ask(online, "liveOpsStartEvent", Value::record({{"eventId", event}})));
        }
        now += each.absence;
        boot += each.isRestarted;
        {
            DeviceRun offline(server.address(), folder, now, each.clockCorrection == BEFORE_PLAY ? 0 : each.error,
                              boot);
            DebugCommands::current().run("network off");
            offline.signIn(player);
            for (int i = 0; i < 5; ++i) {
                offline.caller.postAPI("single/removeLife");
                offline.caller.postAPI("LiveOpsStartLevel", Value::record({{"eventId", event}, {"eventStep", 1}}));
            }
            advance(offline, 40 * MINUTE);
            offline.caller.postAPI("universalAward",
                                   Value::record({{"awards_data", Value::record({{"lives", HOUR}})}}));
            if (each.clockCorrection == WHILE_PLAYING)
                Clock::current().setUnixTime(now * 1000);
            advance(offline, 5 * MINUTE);
            if (each.isOfEarlierVersion)
                for (const Value& call : offline.storage.getUserData()["callsQueue"].items())
                    for (const char* unknown : {"told", "boot", "sinceBoot"})
                        call.remove(unknown);
            offline.storage.flushData();
        }
        now += 5 * MINUTE;
        boot += each.isRestarted;
        DeviceRun online(server.address(), folder, now, each.clockCorrection == NEVER ? each.error : 0, boot);
        online.signIn(player);
        online.caller.executePostsFromDisk(online, {});
        advance(online, 1);
        EXPECT_FALSE(online.caller.hasCallsInQueue());
        // Adding 0 makes the server calculate how much energy has grown back.
        online.caller.postAPI("LiveOpsAddLife", Value::record({{"eventId", event}, {"amount", 0}}));
        advance(online, 1);
        const Value record = ask(online, "single/initGame", {}), lives = record["lives"];
        return Value::record({{"lives", lives["lives"]},
                              {"freeLives", lives["freeLives"]},
                              {"energy", record["userData"]["liveOps"][size_t{0}]["lives"][size_t{0}]}});
    }
};

/// The device also counts the time since its boot, which does not depend on its clock.
TEST_F(CallTimesTest, changing_the_clock_has_no_effect_on_offline_calls)
{
    for (const int64_t error : {-YEAR, -HOUR, DAY})
        for (const ClockCorrection corrected : {BEFORE_PLAY, WHILE_PLAYING, BEFORE_THE_NETWORK, NEVER}) {
            const Case each{2 * DAY, error, corrected, false};
            SCOPED_TRACE(each.name());
            const Value has = playOffline(each);
            EXPECT_NEAR(has["lives"].number(), LIVES, 0.01);
            EXPECT_NEAR(has["energy"].number(), ENERGY, 0.01);
            EXPECT_NEAR(has["freeLives"].number(), FREE_LIVES_LEFT, 10);
        }
}

/// After a reboot the exact time is unknown. The server then assumes what is best for the player, but gives nothing
/// twice.
TEST_F(CallTimesTest, a_player_loses_nothing_if_the_device_was_rebooted_while_offline)
{
    for (const int64_t absence : {HOUR, 2 * DAY})
        for (const int64_t error : {-YEAR, -HOUR, DAY})
            for (const ClockCorrection corrected : {BEFORE_PLAY, WHILE_PLAYING, BEFORE_THE_NETWORK, NEVER}) {
                const Case each{absence, error, corrected, true};
                SCOPED_TRACE(each.name());
                const Value has = playOffline(each);
                EXPECT_GE(has["lives"].number(), LIVES);
                EXPECT_LE(has["lives"].number(), MAX_LIVES);
                EXPECT_GE(has["energy"].number(), ENERGY);
                EXPECT_LE(has["freeLives"].number(), HOUR);
                // A clock that is an hour late can look right. Then the lives seem to have been won an hour earlier.
                const bool isLikeARightClock =
                    error == -HOUR && (corrected == WHILE_PLAYING || corrected == BEFORE_THE_NETWORK);
                if (!isLikeARightClock)
                    EXPECT_GE(has["freeLives"].number(), FREE_LIVES_LEFT - 10);
            }
}

/// The server's time in an answer to one player also corrects the times of the other players' calls.
TEST_F(CallTimesTest, players_on_the_same_device_share_the_server_clock)
{
    const TestFolder folder;
    for (const char* player : {"ada", "mara"})
        server.createPlayer(player);
    const auto syncTime = [this](DeviceRun& run, const char* player) {
        DebugCommands::current().run("network on");
        run.signIn(player);
        run.caller.callAPI(run, "single/initGame");
        advance(run, 1);
    };
    {
        DeviceRun run(server.address(), folder, now, 0, 0);
        syncTime(run, "mara");
    }
    now += DAY;
    int64_t lost = 0;
    {
        DeviceRun run(server.address(), folder, now, -YEAR, 1);
        DebugCommands::current().run("network off");
        run.signIn("mara");
        advance(run, HOUR);
        lost = now;
        run.caller.postAPI("single/removeLife");
        advance(run, HOUR);
        syncTime(run, "ada");
        run.signIn("mara");
        advance(run, 1);
    }
    now += HOUR;
    {
        DeviceRun run(server.address(), folder, now, DAY, 1);
        run.signIn("mara");
        EXPECT_TRUE(ServerClock::current().isSynchronized());
        EXPECT_NEAR(double(ServerClock::current().now()), double(now), 2)
            << "the server has sent its time while Ada was signed in";
    }
    DeviceRun run(server.address(), folder, now, DAY, 2);
    const Value report = run.storage.getUserData("mara")["callsQueue"][size_t{0}];
    EXPECT_NEAR(double(report["at"].integer()), double(lost), 1);
    EXPECT_FALSE(report.has("told")) << "the time of the call is certain now";
}

TEST_F(CallTimesTest, calls_stored_by_an_earlier_version_are_dated_by_the_clock_of_the_device)
{
    const Value has = playOffline({HOUR, DAY, BEFORE_PLAY, true, true});
    EXPECT_NEAR(has["lives"].number(), LIVES, 0.01);
    EXPECT_NEAR(has["freeLives"].number(), FREE_LIVES_LEFT, 10);
}

} // namespace
