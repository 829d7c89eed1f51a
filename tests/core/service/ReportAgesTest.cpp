// Whoever plays without a network, by a clock that is wrong or was set, has what he would have had with both.
#include "GameServer.h"
#include "TestFolder.h"
#include "app/Application.h"
#include "managers/MobileStorageManager.h"
#include "native/DebugCommands.h"
#include "service/ServiceCaller.h"
#include "time/Clock.h"

#include <atomic>
#include <gtest/gtest.h>

namespace {

constexpr int64_t MINUTE = 60, HOUR = 60 * MINUTE, DAY = 24 * HOUR, YEAR = 365 * DAY;

// From the loss to the end 50 minutes pass: 40 before the award, 5 after it and 5 before the last
// run. Energy grows by one in 20 minutes, so 50 / 20 = 2.5. Of the hour won 10 minutes before the
// end, 50 minutes are left.
constexpr double LIVES = 2, ENERGY = 2.5, LEFT = 50 * MINUTE, SLOTS = 4; // what is there in the end

/// One run of the game, as far as it talks to the server. The device's clock is `error` seconds ahead.
struct DeviceRun : Owner {
    /// Set before anybody looks at it.
    struct Clocks {
        // `now` and `error` are in seconds, the clock takes milliseconds. The error goes into the
        // date but not into the time since boot: with `error` = 3600 the date is an hour ahead and
        // the boot counter is right.
        Clocks(int64_t now, int64_t error, int boot)
        {
            Clock::current().setUnixTime((now + error) * 1000);
            Clock::current().setBoot(std::to_string(boot), now * 1000);
        }
    };
    Application application;
    // Members are built in the order of declaration, so the clock is set before `storage` and
    // `caller` exist. Moving `clocks` below them would let them start with another time.
    Clocks clocks;
    MobileStorageManager storage{"store"};
    EventSender dispatcher;
    ServiceCaller caller{storage, [] { return false; }, dispatcher};

    DeviceRun(const std::string& server, const TestFolder& folder, int64_t now, int64_t error, int boot)
        : application({.isHeld = true, .privateFolder = folder.path()}), clocks(now, error, boot)
    {
        ServiceCaller::API_PATH = server;
        ServiceCaller::USE_MESSAGE_ID = true;
    }
    void begin(const std::string& player) { storage.setActiveUser(player); }
};

// Tells which runs in `play` have the wrong clock: just the first online run, the offline run
// until after the award, the whole offline run, or the offline run and the last one. The order
// must match `WHEN`, which is indexed by it.
enum Corrected { BEFORE_PLAY, WHILE_PLAYING, BEFORE_THE_NETWORK, NEVER };

struct Case {
    int64_t away, error;
    Corrected corrected;
    bool isRestarted;                // the device: before the player plays, and before there is a network
    bool isOfEarlierVersion = false; // that played without a network

    std::string name() const
    {
        static const char* const WHEN[] = {"before", "meanwhile", "after", "never"};
        return std::to_string(away / HOUR) + " h away, the clock " + std::to_string(error / MINUTE) +
               " min ahead, corrected " + WHEN[corrected] + (isRestarted ? ", restarted" : "");
    }
};

struct ReportAgesTest : testing::Test {
    std::atomic<int64_t> now = 1'700'000'000;
    GameServer server{{.content = "build/content", .event = "training", .now = [this] { return now.load(); }}};
    int players = 0;

    // Jumps to 0.1 s before the goal and plays the rest, so that the application can work off what
    // is due without 40 minutes of frames. `now`, which the server reads, moves last; during
    // `play` the server is still at the old time.
    void pass(DeviceRun& run, int64_t seconds)
    {
        Clock::current().advance(static_cast<double>(seconds) - 0.1);
        run.application.play(0.1);
        now += seconds;
    }
    /// What the player has in the end, who has lost all lives and all energy 40 minutes before he won an hour without
    /// end of lives, 10 minutes before there is a network.
    Value play(const Case& each)
    {
        // A fresh folder and a new player keep the queue and the times of one case out of the
        // next. The three runs below share both, which makes them three starts on one device.
        const TestFolder folder;
        const std::string player = "player" + std::to_string(++players);
        server.makePlayer(player);
        int boot = 0;
        int64_t event = 0;
        const auto ask = [&](DeviceRun& run, const char* endpoint, const Value& params) {
            Value answer;
            run.caller.callAPI(run, endpoint, params, [&answer](const Value& value) { answer = value; });
            pass(run, 1);
            return answer;
        };
        {
            DeviceRun online(server.address(), folder, now, each.corrected == BEFORE_PLAY ? each.error : 0, boot);
            online.begin(player);
            const Value offered = ask(online, "single/initGame", {})["userData"]["liveOps"];
            for (const Value& one : offered.items())
                if (one["type"] == "training")
                    event = one["event_id"].whole();
            EXPECT_TRUE(ask(online, "liveOpsStartEvent", Value::record({{"eventId", event}})));
        }
        now += each.away;
        boot += each.isRestarted;
        {
            DeviceRun offline(server.address(), folder, now, each.corrected == BEFORE_PLAY ? 0 : each.error, boot);
            DebugCommands::current().run("network off");
            offline.begin(player);
            // A player has at most `SLOTS` = 4 lives, so five losses bring them to zero, from
            // where the expected values are counted.
            for (int i = 0; i < 5; ++i) {
                offline.caller.postAPI("single/removeLife");
                offline.caller.postAPI("LiveOpsStartLevel", Value::record({{"eventId", event}, {"eventStep", 1}}));
            }
            pass(offline, 40 * MINUTE);
            offline.caller.postAPI("universalAward",
                                   Value::record({{"awards_data", Value::record({{"lives", HOUR}})}}));
            if (each.corrected == WHILE_PLAYING)
                Clock::current().setUnixTime(now * 1000);
            pass(offline, 5 * MINUTE);
            // Cuts the stored calls down to what the device's clock said. This has to come after
            // the last `pass` and before `flushData`, so that the next run reads the shortened
            // calls.
            if (each.isOfEarlierVersion)
                for (const Value& call : offline.storage.getUserData()["callsQueue"].items())
                    for (const char* unknown : {"told", "boot", "sinceBoot"})
                        call.remove(unknown);
            offline.storage.flushData();
        }
        now += 5 * MINUTE;
        boot += each.isRestarted;
        DeviceRun online(server.address(), folder, now, each.corrected == NEVER ? each.error : 0, boot);
        online.begin(player);
        online.caller.executePostsFromDisk(online, {});
        pass(online, 1);
        EXPECT_FALSE(online.caller.hasCallsInQueue());
        online.caller.postAPI("LiveOpsAddLife", Value::record({{"eventId", event}, {"amount", 0}})); // counts it anew
        pass(online, 1);
        const Value told = ask(online, "single/initGame", {}), lives = told["lives"];
        return Value::record({{"lives", lives["lives"]},
                              {"freeLives", lives["freeLives"]},
                              {"energy", told["userData"]["liveOps"][size_t{0}]["lives"][size_t{0}]}});
    }
};

/// The device counts what passes since it was started, whatever date the player sets.
TEST_F(ReportAgesTest, no_date_changes_what_happened_without_a_network)
{
    for (const int64_t error : {-YEAR, -HOUR, DAY})
        for (const Corrected corrected : {BEFORE_PLAY, WHILE_PLAYING, BEFORE_THE_NETWORK, NEVER}) {
            const Case each{2 * DAY, error, corrected, false};
            SCOPED_TRACE(each.name());
            const Value has = play(each);
            EXPECT_NEAR(has["lives"].number(), LIVES, 0.01);
            EXPECT_NEAR(has["energy"].number(), ENERGY, 0.01);
            EXPECT_NEAR(has["freeLives"].number(), LEFT, 10);
        }
}

/// What nobody knows is taken in the player's favour, but nothing comes twice.
TEST_F(ReportAgesTest, a_device_that_was_started_anew_takes_nothing_either)
{
    for (const int64_t away : {HOUR, 2 * DAY})
        for (const int64_t error : {-YEAR, -HOUR, DAY})
            for (const Corrected corrected : {BEFORE_PLAY, WHILE_PLAYING, BEFORE_THE_NETWORK, NEVER}) {
                const Case each{away, error, corrected, true};
                SCOPED_TRACE(each.name());
                const Value has = play(each);
                EXPECT_GE(has["lives"].number(), LIVES);
                EXPECT_LE(has["lives"].number(), SLOTS);
                EXPECT_GE(has["energy"].number(), ENERGY);
                EXPECT_LE(has["freeLives"].number(), HOUR);
                // With these two corrections the award was dated an hour too early, while the last
                // run has a right clock. The award then looks 70 minutes old instead of 10, and
                // its 60 minutes may be used up.
                const bool isLikeARightClock =
                    error == -HOUR && (corrected == WHILE_PLAYING || corrected == BEFORE_THE_NETWORK);
                if (!isLikeARightClock) // by all that is known, the hour was won an hour earlier
                    EXPECT_GE(has["freeLives"].number(), LEFT - 10);
            }
}

/// The time that one player has heard is the device's, and dates what the others have to report.
TEST_F(ReportAgesTest, all_who_play_on_a_device_share_its_clock)
{
    const TestFolder folder;
    for (const char* player : {"ada", "mara"})
        server.makePlayer(player);
    const auto hear = [this](DeviceRun& run, const char* player) {
        DebugCommands::current().run("network on");
        run.begin(player);
        run.caller.callAPI(run, "single/initGame");
        pass(run, 1);
    };
    {
        DeviceRun run(server.address(), folder, now, 0, 0);
        hear(run, "mara");
    }
    now += DAY;
    int64_t lost = 0;
    {
        // The boot number differs from that of the first run and the date is a year behind, so
        // neither places the call in time until Ada's answer brings the server's time.
        DeviceRun run(server.address(), folder, now, -YEAR, 1);
        DebugCommands::current().run("network off");
        run.begin("mara");
        pass(run, HOUR);
        lost = now;
        run.caller.postAPI("single/removeLife");
        pass(run, HOUR);
        hear(run, "ada");
        run.begin("mara");
        pass(run, 1);
    }
    now += HOUR;
    {
        // The boot is the same as in the run before, so the time since boot still leads from the
        // server's time to the present, although the date is now a day ahead.
        DeviceRun run(server.address(), folder, now, DAY, 1);
        run.begin("mara");
        EXPECT_TRUE(ServerClock::current().isTold());
        EXPECT_NEAR(double(ServerClock::current().now()), double(now), 2) << "though it was told to Ada";
    }
    // After another boot the counter no longer helps. The right `at` must therefore have been
    // written to the store earlier, when the server's time became known.
    DeviceRun run(server.address(), folder, now, DAY, 2);
    const Value report = run.storage.getUserData("mara")["callsQueue"][size_t{0}];
    EXPECT_NEAR(double(report["at"].whole()), double(lost), 1);
    EXPECT_FALSE(report.has("told")) << "nobody has to guess any more";
}

TEST_F(ReportAgesTest, what_an_earlier_version_has_to_report_is_as_old_as_its_clocks_say)
{
    // With `BEFORE_PLAY` the wrong clock is that of the first run. The offline run and the last
    // one agree, so the date alone gives the right age, even across the reboot.
    const Value has = play({HOUR, DAY, BEFORE_PLAY, true, true});
    EXPECT_NEAR(has["lives"].number(), LIVES, 0.01);
    EXPECT_NEAR(has["freeLives"].number(), LEFT, 10);
}

} // namespace
