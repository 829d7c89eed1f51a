#include "service/ServiceCaller.h"

#include "GameServer.h"
#include "app/Application.h"
#include "core/TestFolder.h"
#include "events/ServiceErrorEvent.h"
#include "files/Files.h"
#include "managers/MobileStorageManager.h"
#include "native/DebugCommands.h"

#include <gtest/gtest.h>

namespace {

const std::string KEY = "0123456789abcdef0123456789abcdef";

/// One run of the game on a device: what it leaves in the folder, the next run finds.
struct Session : Owner {
    Application application;
    MobileStorageManager storage{"store"};
    EventSender bus;
    bool isDisabled = false;
    ServiceCaller caller{storage, [this] { return isDisabled; }, bus};
    std::string outcomes;
    std::function<void()> resend;

    explicit Session(const GameServer& server, const TestFolder& folder, const std::string& user)
        : application({.isHeld = true, .privateFolder = folder.path()})
    {
        ServiceCaller::API_PATH = server.address();
        ServiceCaller::KEY = KEY;
        ServiceCaller::USE_SIGNATURE = true;
        ServiceCaller::USE_MESSAGE_ID = true;
        bus.addListener(ServiceErrorEvent::SERVICE_CALL_RETRY_FAILURE, *this, &Session::onOutcome);
        signIn(user);
    }
    void signIn(const std::string& user)
    {
        storage.setActiveUser(user);
        caller.setUserId(user);
    }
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

    /// What the server got, "user:endpoint " each.
    std::string received() const
    {
        std::string text;
        for (const GameServer::Call& call : server.calls())
            text += call.user + ":" + call.endpoint + " ";
        return text;
    }
};

TEST_F(ServiceCallerTest, reports_arrive_in_order_and_once)
{
    Session session(server, folder, "mara");
    session.caller.postAPI("a", Value::record({{"coins", 5}}));
    session.caller.postAPI("b"); // while the first is on its way
    session.caller.postAPI("c", {}, true);
    session.application.play(1);
    EXPECT_EQ(received(), "mara:a mara:b mara:c ");
    EXPECT_EQ(server.calls().front().params, R"({"coins":5})");
    EXPECT_FALSE(session.caller.hasCallsInQueue());
    EXPECT_EQ(session.outcomes, "close close ");
}

TEST_F(ServiceCallerTest, nothing_is_lost_without_a_network_or_by_a_restart)
{
    {
        Session session(server, folder, "mara");
        Session::network("off");
        for (const char* endpoint : {"a", "b", "c"})
            session.caller.postAPI(endpoint);
        session.application.play(5);
        EXPECT_EQ(session.outcomes, "smartError ");
    }
    EXPECT_EQ(received(), "");
    Session session(server, folder, "mara");
    int answers = 0;
    session.caller.executePostsFromDisk([&](const Value&) { ++answers; });
    session.application.play(1);
    EXPECT_EQ(received(), "mara:a mara:b mara:c ");
    EXPECT_EQ(answers, 1);
}

TEST_F(ServiceCallerTest, a_failed_batch_is_tried_three_times_and_can_be_sent_again)
{
    Session session(server, folder, "mara");
    Session::network("off");
    session.caller.postAPI("a");
    session.application.play(0.5);
    EXPECT_EQ(session.outcomes, "") << "two failures, a retry waits";
    session.application.play(1);
    EXPECT_EQ(session.outcomes, "smartError ");
    Session::network("on");
    session.resend();
    session.application.play(0.5);
    EXPECT_EQ(session.outcomes, "smartError close ");
    EXPECT_EQ(received(), "mara:a ");
}

TEST_F(ServiceCallerTest, calls_stay_with_the_player_who_made_them)
{
    const struct {
        const char *before, *after;
        const char* arrives; // when only the second player goes online
    } cases[] = {{"unidentified", "mara", "mara:old mara:new "},
                 {"GUEST-7", "mara", "mara:old mara:new "},
                 {"kim", "mara", "mara:new "}};
    for (const auto& [before, after, arrives] : cases) {
        const GameServer own({.signingKey = KEY});
        const TestFolder folder;
        Session session(own, folder, before);
        session.isDisabled = true;
        session.caller.postAPI("old");
        session.signIn(after);
        session.isDisabled = false;
        session.caller.postAPI("new");
        session.application.play(1);
        std::string text;
        for (const GameServer::Call& call : own.calls())
            text += call.user + ":" + call.endpoint + " ";
        EXPECT_EQ(text, arrives) << before;
        session.signIn(before);
        session.caller.executePostCalls();
        session.application.play(1);
        EXPECT_EQ(own.calls().size(), 2u) << before << ": none is lost, none counted twice";
    }
}

TEST_F(ServiceCallerTest, a_reload_waits_for_the_batch_in_flight)
{
    Session session(server, folder, "mara");
    session.caller.postAPI("a");
    int answers = 0;
    session.caller.executePostsFromDisk([&](const Value&) { ++answers; });
    EXPECT_EQ(answers, 0);
    session.application.play(1);
    EXPECT_EQ(answers, 1);
    EXPECT_EQ(received(), "mara:a ");
}

TEST_F(ServiceCallerTest, a_reload_takes_the_place_of_a_retry)
{
    Session session(server, folder, "mara");
    Session::network("off");
    session.caller.postAPI("a");
    session.application.play(0.5); // the second retry waits
    Session::network("on");
    session.caller.executePostsFromDisk({});
    session.application.play(3);
    EXPECT_EQ(received(), "mara:a ");
}

TEST_F(ServiceCallerTest, the_token_stands_in_no_file)
{
    Session session(server, folder, "mara");
    session.caller.setToken("secret");
    session.isDisabled = true;
    session.caller.postAPI("single/sendLives", Value::record({{"token", "secret"}, {"friends", 2}}));
    EXPECT_EQ(Files::current().own.read("store")->find("secret"), std::string::npos);
    session.isDisabled = false;
    session.caller.executePostCalls();
    session.application.play(1);
    ASSERT_EQ(server.calls().size(), 1u);
    EXPECT_EQ(server.calls()[0].params, R"({"token":"secret","friends":2})");
}

TEST_F(ServiceCallerTest, who_signs_with_another_key_is_turned_away)
{
    Session session(server, folder, "mara");
    ServiceCaller::KEY = "ffffffffffffffffffffffffffffffff";
    std::string outcome;
    session.caller.callAPI(
        session, "processCalls", Value::list(), [&](const Value&) { outcome = "good"; }, [&] { outcome = "bad"; });
    session.application.play(0.5);
    EXPECT_EQ(outcome, "bad");
    EXPECT_EQ(received(), "");
}

} // namespace
