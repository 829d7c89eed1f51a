/*
 * Runs the queue of server calls in a reduced game against a local test server, and checks that
 * queued calls count once, in order and for the right player through lost networks, restarts,
 * killed games and refusals. A `Session` is one start of the game on the folder it is given;
 * `postAPI` puts calls into the stored queue, while `callAPI` asks directly. Answers and retries
 * are worked off while a test plays the application. The tests then compare the server's log or
 * the player's coins with what was posted.
 */
#include "service/ServiceCaller.h"

#include "GameServer.h"
#include "TestFolder.h"
#include "app/Application.h"
#include "events/ServiceErrorEvent.h"
#include "files/Files.h"
#include "managers/MobileStorageManager.h"
#include "native/DebugCommands.h"
#include "net/Http.h"
#include "utils/StringUtil.h"
#include "work/Workers.h"

#include <ctime>
#include <filesystem>
#include <gtest/gtest.h>
#include <httplib.h>

namespace {

const std::string KEY = "0123456789abcdef0123456789abcdef";

/// A run of the game. Two sessions with the same folder are like two starts of the game on one device.
struct Session : Owner {
    Application application;
    MobileStorageManager storage{"store"};
    EventSender dispatcher;
    bool isDisabled = false;
    ServiceCaller caller{storage, [this] { return isDisabled; }, dispatcher};
    std::string outcomes;
    // Holds the callback of the latest event. Until one has arrived it is empty, and calling it
    // would throw.
    std::function<void()> resend;

    explicit Session(const GameServer& server, const TestFolder& folder, const std::string& user)
        : application({.isClockHeld = true, .writableFolder = folder.path()})
    {
        // These settings are static and outlive the session. A test that wants another address or
        // key must set it after building its `Session`, and the next one restores the values given
        // here.
        ServiceCaller::API_PATH = server.address();
        ServiceCaller::KEY = KEY;
        ServiceCaller::USE_SIGNATURE = true;
        ServiceCaller::USE_MESSAGE_ID = true;
        dispatcher.addListener(ServiceErrorEvent::SERVICE_CALL_RETRY_FAILURE, *this, &Session::onOutcome);
        signIn(user);
    }
    void signIn(const std::string& user) { storage.setActiveUser(user); }
    void onOutcome(const ServiceErrorEvent& event)
    {
        outcomes += event.pType + " ";
        resend = event.callBack;
    }
    static void network(const char* state) { DebugCommands::current().run(std::string("network ") + state); }
};

struct ServiceCallerTest : testing::Test {
    GameServer server{{.signingKey = KEY}};
    TestFolder folder;

    void SetUp() override
    {
        for (const char* player : {"mara", "kim", "GUEST-7"})
            server.createPlayer(player);
    }
    // Reads the server's record, so it shows what was accepted and not what the game believes. A
    // new player has 500 coins, on which the sums below rest.
    int64_t coins(const std::string& player) const
    {
        return server.playerRecord(player)["userData"]["coins"].integer();
    }
    /// The calls that the server has received, each as "user:endpoint ".
    std::string describeReceivedCalls() const
    {
        std::string text;
        for (const GameServer::Call& call : server.receivedCalls())
            text += call.user + ":" + call.endpoint + " ";
        return text;
    }
};

TEST_F(ServiceCallerTest, queued_calls_arrive_once_and_in_order)
{
    Session session(server, folder, "mara");
    // Goes out at once and alone. `b` and `c` wait for its answer and leave together, hence two
    // batches and two `close` events. The `true` for `c` puts it in the queue without asking for
    // it to be sent.
    session.caller.postAPI("a", Value::record({{"coins", 5}}));
    session.caller.postAPI("b"); // while the first call is being sent
    session.caller.postAPI("c", {}, true);
    session.application.play(1);
    EXPECT_EQ(describeReceivedCalls(), "mara:a mara:b mara:c ");
    EXPECT_EQ(server.receivedCalls().front().params, R"({"coins":5})");
    EXPECT_FALSE(session.caller.hasCallsInQueue());
    EXPECT_EQ(session.outcomes, "close close ");
}

TEST_F(ServiceCallerTest, queued_calls_survive_a_restart_without_a_network)
{
    {
        Session session(server, folder, "mara");
        Session::network("off");
        for (const char* endpoint : {"a", "b", "c"})
            session.caller.postAPI(endpoint);
        session.application.play(5);
        EXPECT_EQ(session.outcomes, "smartError ");
    }
    EXPECT_EQ(describeReceivedCalls(), "");
    Session session(server, folder, "mara");
    int answers = 0;
    session.caller.executePostsFromDisk(session, [&](const Value&) { ++answers; });
    session.application.play(1);
    EXPECT_EQ(describeReceivedCalls(), "mara:a mara:b mara:c ");
    EXPECT_EQ(answers, 1);
}

/// A player can be offline for months, and the whole queue is written to the device after each new call.
TEST_F(ServiceCallerTest, thousands_of_queued_calls_need_little_space_and_arrive_in_order)
{
    // The numbers run from 0 to 4 * 800 - 1 = 3199, so a call that is lost, doubled or moved shows
    // in the joined texts.
    constexpr int SESSIONS = 4, CALLS = 800;
    std::string expected;
    for (int start = 0; start < SESSIONS; ++start) {
        Session session(server, folder, "mara");
        Session::network("off");
        for (int i = 0; i < CALLS; ++i) {
            const int number = start * CALLS + i;
            session.caller.postAPI("addCoins", Value::record({{"amount", number}}));
            expected += R"({"amount":)" + std::to_string(number) + "}";
        }
        session.application.play(5);
        EXPECT_LT(session.storage.getUserData()["callsQueue"].size(), 2 * ServiceCaller::MAX_BATCH_CALLS);
    }
    // 60'000 bytes for 3200 calls are under 19 bytes per call, fewer than the 23 characters of
    // `addCoins` with `{"amount":3199}`. The calls must therefore be compressed together.
    EXPECT_LT(std::filesystem::file_size(folder.path() + "/store"), 60'000u);
    Session session(server, folder, "mara");
    const Value queue = session.storage.getUserData()["callsQueue"];
    // An entry that can't be unpacked must be dropped; if it were kept, the queue would not become
    // empty.
    queue.add(Value::record({{"packed", Value::bytes("damaged")}}));
    session.caller.executePostsFromDisk(session, {});
    session.application.play(1);
    std::string receivedParams;
    for (const GameServer::Call& call : server.receivedCalls())
        receivedParams += call.params;
    EXPECT_EQ(receivedParams, expected);
    EXPECT_FALSE(session.caller.hasCallsInQueue());
}

TEST_F(ServiceCallerTest, queued_calls_get_their_exact_time_as_soon_as_the_server_sends_its_time)
{
    Session session(server, folder, "mara");
    Session::network("off");
    for (size_t i = 0; i < 2 * ServiceCaller::MAX_BATCH_CALLS; ++i)
        session.caller.postAPI("addCoins", Value::record({{"amount", 1}}));
    session.application.play(5);
    // Pausing holds back the queue but not `callAPI`. Otherwise the calls could be gone before
    // their times are checked.
    session.caller.setQueuePaused(true);
    const Value queue = session.storage.getUserData()["callsQueue"];
    const auto hasEstimatedTime = [](const Value& place) { return place.has("boot"); };
    // `all_of` and `none_of` are also true for an empty list, so it is the sum of coins at the end
    // that proves the calls were there.
    ASSERT_TRUE(std::ranges::all_of(queue.items(), hasEstimatedTime));
    Session::network("on");
    session.caller.callAPI(session, "single/initGame");
    session.application.play(1);
    EXPECT_TRUE(std::ranges::none_of(queue.items(), hasEstimatedTime));
    session.caller.setQueuePaused(false);
    session.application.play(1);
    EXPECT_EQ(coins("mara"), 500 + 2 * static_cast<int64_t>(ServiceCaller::MAX_BATCH_CALLS));
}

TEST_F(ServiceCallerTest, a_batch_is_tried_three_times_and_can_then_be_sent_again)
{
    Session session(server, folder, "mara");
    Session::network("off");
    session.caller.postAPI("a");
    session.application.play(0.5);
    EXPECT_EQ(session.outcomes, "") << "the batch has failed twice and will be sent once more";
    session.application.play(1);
    EXPECT_EQ(session.outcomes, "smartError ");
    Session::network("on");
    session.resend();
    session.application.play(0.5);
    EXPECT_EQ(session.outcomes, "smartError close ");
    EXPECT_EQ(describeReceivedCalls(), "mara:a ");
}

TEST_F(ServiceCallerTest, calls_stay_with_the_player_who_made_them)
{
    for (const std::string before : {"kim", "GUEST-7"}) {
        Session session(server, TestFolder(), before);
        Session::network("off");
        session.caller.postAPI("old");
        session.application.play(0.5); // a retry is planned
        // The retry comes due after the change of player. If it ran for whoever is signed in by
        // then, Mara would be credited with the other player's call.
        session.signIn("mara");
        Session::network("on");
        session.application.play(3);
        EXPECT_FALSE(describeReceivedCalls().ends_with("mara:old ")) << describeReceivedCalls();
        session.caller.postAPI("new");
        session.application.play(1);
        session.signIn(before);
        session.caller.executePostCalls();
        session.application.play(1);
        EXPECT_TRUE(describeReceivedCalls().ends_with("mara:new " + before + ":old ")) << describeReceivedCalls();
    }
}

TEST_F(ServiceCallerTest, calls_made_before_there_is_an_account_belong_to_the_first_account)
{
    {
        Session session(server, folder, "unidentified");
        session.isDisabled = true;
        session.caller.postAPI("old");
        // No frame is played after the sign-in, so handing the queue over to the new account can't
        // wait for one.
        session.signIn("mara");
    } // the game is killed
    Session session(server, folder, "mara");
    session.caller.postAPI("new");
    session.application.play(1);
    EXPECT_EQ(describeReceivedCalls(), "mara:old mara:new ");
}

TEST_F(ServiceCallerTest, moveCalls_moves_the_queue_to_another_player)
{
    Session session(server, folder, "GUEST-7");
    session.caller.setQueuePaused(true);
    session.caller.postAPI("old");
    session.application.play(1);
    EXPECT_EQ(describeReceivedCalls(), "");
    session.caller.moveCalls("GUEST-7", "mara");
    session.signIn("mara");
    session.caller.setQueuePaused(false);
    session.application.play(1);
    EXPECT_EQ(describeReceivedCalls(), "mara:old ");
}

/// The server has accepted a batch, but the game is killed before it gets the answer.
TEST_F(ServiceCallerTest, a_batch_counts_once_if_the_game_is_killed_before_the_answer_arrives)
{
    const Value coins = Value::record({{"amount", 70}});
    const TestFolder folderWhenKilled;
    {
        Session session(server, folder, "mara");
        session.caller.postAPI("addCoins", coins);
        // Steps of 0.01 s stop soon after the server has logged the call, so the folder is copied
        // with the batch still in the queue. The `ASSERT` after the restart confirms this; without
        // it the test could pass without repeating a batch.
        while (describeReceivedCalls().empty())
            session.application.play(0.01);
        folderWhenKilled.copyFrom(folder);
    }
    Session session(server, folderWhenKilled, "mara");
    ASSERT_FALSE(session.storage.getUserData()["callsQueue"].items().empty());
    session.caller.postAPI("addCoins", coins, true); // belongs to the next batch
    session.caller.executePostsFromDisk(session, {});
    session.application.play(1);
    // Both calls have the same params, so the server can't tell a repeat by its content. 500 + 70
    // + 70 = 640; counting the first batch twice would give 710.
    EXPECT_EQ(this->coins("mara"), 640);
    EXPECT_FALSE(session.caller.hasCallsInQueue());
}

/// If nothing can be written, calls that were already sent are in the queue again after each restart.
TEST_F(ServiceCallerTest, a_batch_counts_once_if_the_device_is_full)
{
    const std::filesystem::path store = folder.path() + "/store", kept = folder.path() + "/kept";
    const Value one = Value::record({{"amount", 1}});
    {
        Session session(server, folder, "mara");
        session.isDisabled = true;
        for (int i = 0; i < 3; ++i)
            session.caller.postAPI("addCoins", one);
        session.caller.postAPI(std::string(300, 'x'), {}); // an invalid call, so that the batch is divided
        session.caller.postAPI("addCoins", one);
    }
    for (int starts = 1; starts <= 3; ++starts) {
        {
            Session session(server, folder, "mara");
            // Moves the file away once the queue is in memory and puts a directory that isn't
            // empty in its place, so that writing the store fails. At the end of the round the old
            // file comes back, and with it the same calls as before the first round.
            std::filesystem::rename(store, kept);
            std::filesystem::create_directories(store / "in the way");
            session.caller.postAPI("addCoins", one, true); // this call can't be stored and is lost at the next start
            session.caller.executePostsFromDisk(session, {});
            session.application.play(3);
            EXPECT_FALSE(session.caller.hasCallsInQueue());
            // The four valid calls stored before the loop count once over the three rounds, plus
            // one new call for each start: 505, 506, 507.
            EXPECT_EQ(coins("mara"), 500 + 4 + starts);
        }
        std::filesystem::remove_all(store);
        std::filesystem::rename(kept, store);
    }
}

TEST_F(ServiceCallerTest, an_invalid_call_does_not_block_the_queue)
{
    Session session(server, folder, "mara");
    const int before = 700, after = 1300; // enough calls for several batches
    const Value one = Value::record({{"amount", 1}});
    for (int i = 0; i < before; ++i)
        session.caller.postAPI("addCoins", one, true);
    // A batch that contains this call has to be divided until the call no longer holds up its
    // neighbours on either side.
    session.caller.postAPI(std::string(300, 'x'), {}, true);
    for (int i = 0; i < after; ++i)
        session.caller.postAPI("addCoins", one, true);
    int answers = 0;
    session.caller.executePostsFromDisk(session, [&](const Value&) {
        EXPECT_FALSE(session.caller.hasCallsInQueue());
        ++answers;
    });
    session.application.play(10);
    EXPECT_EQ(answers, 1);
    EXPECT_EQ(coins("mara"), 500 + before + after);
}

/// The device's clock is a day behind, and the server has not yet sent its time.
TEST_F(ServiceCallerTest, calls_have_the_right_age_even_if_the_clock_of_the_device_is_wrong)
{
    // If the age were the server's time less the device's date, a call would seem 86'400 s old and
    // its hour of lives long used up. Both hours must count in full: 2 * 3600 = 7200, with 60 s of
    // tolerance.
    GameServer serverOfTomorrow({.signingKey = KEY, .now = [] { return std::time(nullptr) + 86'400; }});
    serverOfTomorrow.createPlayer("mara");
    Session session(serverOfTomorrow, folder, "mara");
    const Value hour = Value::record({{"awards_data", Value::record({{"lives", 3600}})}});
    session.caller.postAPI("universalAward", hour, true);
    session.caller.postAPI(std::string(300, 'x'), {}, true); // an invalid call, so that the batch is divided
    session.caller.postAPI("universalAward", hour, true);
    session.caller.executePostsFromDisk(session, {});
    session.application.play(5);
    EXPECT_NEAR(static_cast<double>(serverOfTomorrow.playerRecord("mara")["lives"]["freeLives"].integer()), 7200, 60);
}

/// The call may contain the player's progress, so it must not be deleted.
TEST_F(ServiceCallerTest, a_call_that_is_too_large_stays_in_the_queue)
{
    Session session(server, folder, "mara");
    const Value one = Value::record({{"amount", 1}});
    session.caller.postAPI("addCoins", one, true);
    // Unlike a call with an invalid endpoint, this one must outlast its refusal. The small call
    // before it has to get through without it (500 + 1), and one entry is left.
    session.caller.postAPI("addHelper", Value::record({{"helper", std::string(1'100'000, 'x')}}), true);
    session.caller.executePostsFromDisk(session, {});
    session.application.play(10);
    EXPECT_EQ(coins("mara"), 501);
    EXPECT_EQ(session.storage.getUserData()["callsQueue"].size(), 1u);
}

TEST_F(ServiceCallerTest, sends_the_secret_of_the_player_with_every_request)
{
    const Value one = Value::record({{"amount", 1}});
    std::string guest;
    {
        Session session(server, folder, "unidentified");
        session.caller.callAPI(session, "single/initGame", {}, [&](const Value& answer) {
            guest = answer["userData"]["userId"].text();
            EXPECT_FALSE(answer.has("secret")) << "`ServiceCaller` must remove the secret from the response";
        });
        session.application.play(1);
    }
    // The server made this player during the first start. For the next call to be accepted, the
    // secret must have been stored under the new id, not under `unidentified`.
    Session session(server, folder, guest);
    session.caller.postAPI("addCoins", one);
    session.application.play(1);
    EXPECT_EQ(coins(guest), 501);
    const Value record = session.storage.getUserData();
    record.set("secret", record["secret"].text() + "0");
    session.caller.postAPI("addCoins", one);
    session.application.play(1);
    EXPECT_EQ(coins(guest), 501) << "the server must refuse a wrong secret";
}

TEST_F(ServiceCallerTest, calls_stay_in_the_queue_until_the_game_server_has_accepted_them)
{
    // None of these is an acceptance: status 200 isn't enough without the expected answer, nor is
    // a body that reports success enough with status 503. Treating one as accepted would delete a
    // call that the game server hasn't got.
    const std::pair<int, std::string> answers[] = {{200, R"({"error": "maintenance"})"},
                                                   {200, ""},
                                                   {200, "false"},
                                                   {200, "<html>Welcome to our hotel</html>"},
                                                   {200, R"({"welcome": "to our hotel"})"},
                                                   {400, "<html>Pay first</html>"},
                                                   {404, R"({"error": "no such player"})"},
                                                   {503, R"({"success": true})"}};
    for (const auto& [status, body] : answers) {
        httplib::Server other;
        other.Post(".*", [status = status, body = body](const httplib::Request&, httplib::Response& response) {
            response.status = status;
            response.set_content(body, "application/json");
        });
        const int port = other.bind_to_any_port("127.0.0.1");
        std::thread thread([&other] { other.listen_after_bind(); });
        {
            Session session(server, folder, "mara");
            // Has to follow the construction of the session, which sets the address of the
            // fixture's server.
            ServiceCaller::API_PATH = "http://127.0.0.1:" + std::to_string(port);
            session.caller.postAPI("a");
            session.application.play(2);
            EXPECT_TRUE(session.caller.hasCallsInQueue()) << body;
            EXPECT_EQ(session.outcomes, "smartError ") << body;
            ServiceCaller::API_PATH = server.address();
            session.caller.postAPI("b"); // also sends the first call again
            session.application.play(2);
            EXPECT_FALSE(session.caller.hasCallsInQueue()) << body;
        }
        other.stop();
        // The thread uses `other`, so it must have ended before `other` goes out of scope.
        // Destroying a thread that is still joinable would also end the program.
        thread.join();
    }
    // Two calls for each of the eight answers: `a` and `b` arrive once per round, although `a` was
    // tried before.
    EXPECT_EQ(server.receivedCalls().size(), 2 * std::size(answers));
}

TEST_F(ServiceCallerTest, executePostsFromDisk_waits_for_the_batch_in_flight)
{
    Session session(server, folder, "mara");
    session.caller.postAPI("a");
    int answers = 0;
    // `a` is already on its way. Sending the queue again now would be a second request for it, so
    // the callback waits for the running batch.
    session.caller.executePostsFromDisk(session, [&](const Value&) { ++answers; });
    EXPECT_EQ(answers, 0);
    session.application.play(1);
    EXPECT_EQ(answers, 1);
    EXPECT_EQ(describeReceivedCalls(), "mara:a ");
}

TEST_F(ServiceCallerTest, executePostsFromDisk_replaces_a_planned_retry)
{
    Session session(server, folder, "mara");
    Session::network("off");
    session.caller.postAPI("a");
    session.application.play(0.5); // the second retry is planned
    Session::network("on");
    session.caller.executePostsFromDisk(session, {});
    session.application.play(3);
    EXPECT_EQ(describeReceivedCalls(), "mara:a ");
}

/// Without a network there must be no answer at all, and not too many requests.
TEST_F(ServiceCallerTest, askUntilAnswered_repeats_the_request_until_the_server_answers)
{
    Session session(server, folder, "mara");
    std::string answers;
    const auto ask = [&](const char* endpoint, const char* package) {
        session.caller.callAPIUntilAnswered(session, endpoint, Value::record({{"package_id", package}}),
                                            [&](const Value& answer) { answers += answer ? "yes " : "no "; });
    };
    Session::network("deaf");
    session.caller.postAPI("a"); // a queued call, which fails as well
    // Three equal requests get a single `yes`, so repeats of a waiting request must not be added.
    // `buyLives` is a different request and gets its own answer; a refusal, `no`, is an answer too
    // and ends the repeats.
    for (int i = 0; i < 3; ++i)
        ask("single/getLives", "");
    ask("single/buyLives", "none such");
    session.application.play(600);
    EXPECT_EQ(answers, "");
    // Fewer than 80 in 600 s is on average one in more than 7.5 s for everything together, so the
    // pauses between tries can't stay short.
    EXPECT_LT(session.caller.serverActivityCount(), 80);
    Session::network("on");
    session.application.play(300);
    EXPECT_EQ(answers, "yes no ");
}

TEST_F(ServiceCallerTest, askUntilAnswered_stops_when_the_owner_is_deleted_or_another_player_signs_in)
{
    Session session(server, folder, "mara");
    int answers = 0;
    const auto ask = [&](const Owner& owner) {
        session.caller.callAPIUntilAnswered(owner, "single/getLives", {}, [&](const Value&) { ++answers; });
    };
    Session::network("deaf");
    ask(session);
    {
        const Owner other;
        ask(other);
        session.application.play(1);
    }
    // By now `other` is destroyed and Mara is replaced, so both requests have lost their reason
    // before the network returns. The 300 s leave time for a repeat: the test before this one gets
    // its answers within the same span.
    session.signIn("kim");
    Session::network("on");
    session.application.play(300);
    EXPECT_EQ(answers, 0);
}

/// The tested call is between two others in the queue, and the batch may be sent several times.
TEST_F(ServiceCallerTest, postAPI_returns_the_answer_to_its_own_call)
{
    for (const char* network : {"on", "off", "deaf"}) {
        Session session(server, folder, "mara");
        int64_t end = 0;
        session.caller.postAPI("single/startEndGame", Value::record({{"seed", 7}, {"level_count", 3}}));
        Session::network(network);
        // The batch is answered as a whole, so this call's part must be picked out from between
        // its neighbours. If the tries run out during the 20 s, the callback must still be
        // attached when `executePostCalls` sends the batch again.
        session.caller.postAPI(session, "single/setEndGameExpire", Value::record({{"levels_remaining", 2}}),
                               [&](const Value& answer) { end = answer.integer(); });
        session.caller.postAPI("GetLiveOps");
        session.application.play(20);
        Session::network("on");
        session.caller.executePostCalls();
        session.application.play(2);
        EXPECT_GT(end, 0) << network;
    }
}

/// The server's time in an answer that waited while the device slept is too old. Long answers are tested separately,
/// since they are read on another thread.
TEST_F(ServiceCallerTest, an_answer_counts_as_lost_if_the_device_was_asleep)
{
    constexpr size_t LONG_TEXT_LENGTH = 100'000;
    constexpr double NIGHT_SECONDS = 8 * 3600;
    for (const bool isLong : {false, true}) {
        server.changeGameStartResponses(
            Value::record({{"more", StringUtil::getRandomString(isLong ? LONG_TEXT_LENGTH : 1)}}));
        Session session(server, folder, "mara");
        std::string outcome;
        Session::network(isLong ? "on" : "slow 2");
        session.caller.callAPI(
            session, "single/initGame", {}, [&](const Value&) { outcome += "answered"; }, [&] { outcome += "lost"; });
        // Drives the network by hand until a worker is busy with the long answer. `play` isn't
        // called in this loop, so the night begins while the answer is being read.
        if (isLong)
            while (!Workers::current().isBusy())
                Http::current().update();
        else
            session.application.play(1);
        EXPECT_EQ(outcome, "");
        // Jumps 8 hours without a frame in between, as a sleeping device would. The pending answer
        // must then be reported as a failure, once, and not passed on.
        Clock::current().advance(NIGHT_SECONDS);
        session.application.play(1);
        EXPECT_EQ(outcome, "lost") << isLong;
    }
}

TEST_F(ServiceCallerTest, the_access_token_is_not_stored)
{
    Session session(server, folder, "mara");
    session.caller.setToken("stand-in-kim");
    session.isDisabled = true;
    // The token stands in the params as well, so leaving it out of the caller's own data isn't
    // enough. It must be back in place when the call is sent, or the server would count 2 coins
    // for Mara.
    session.caller.postAPI("addCoins", Value::record({{"token", "stand-in-kim"}, {"amount", 2}}));
    session.storage.flushNow();
    EXPECT_EQ(Files::current().writableFolder.read("store")->find("stand-in"), std::string::npos);
    session.isDisabled = false;
    session.caller.executePostCalls();
    session.application.play(1);
    ASSERT_EQ(server.receivedCalls().size(), 1u);
    EXPECT_EQ(coins("mara"), 500) << "the server has received the token and refuses the call, since the token is Kim's";
}

TEST_F(ServiceCallerTest, the_server_rejects_a_wrong_signature)
{
    Session session(server, folder, "mara");
    // Set after the session is built, since its constructor sets the right key. The server keeps
    // its own, so the signatures differ.
    ServiceCaller::KEY = "ffffffffffffffffffffffffffffffff";
    std::string outcome;
    session.caller.callAPI(
        session, "processCalls", Value::list(), [&](const Value&) { outcome = "good"; }, [&] { outcome = "bad"; });
    session.application.play(0.5);
    EXPECT_EQ(outcome, "bad");
    EXPECT_EQ(describeReceivedCalls(), "");
}

} // namespace
