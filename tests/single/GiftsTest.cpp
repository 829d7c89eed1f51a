/*
 * Sends gifts between friends through a GameServer and checks, both in the server's records and in
 * the game's models, that a gift counts once however the game or the network is disturbed.
 * playOn() switches devices by replacing the running game, while the server and the devices'
 * folders stay, so whatever outlives a switch was stored in one of them. Killing the game,
 * commands for the network and commands for the login dialog provide the disturbances. Lengths of
 * play() are chosen to hit a moment before, during or after a call, so they belong to the test as
 * much as the expectations.
 */
#include "model/FriendsModel.h"
#include "model/HelpersModel.h"
#include "model/LivesModel.h"
#include "services/CallsMap.h"
#include "single/GameTest.h"

#include <fstream>

namespace {

/// Two friends, each with their own device. Only one of them plays at a time. The server has a clock of its own.
struct GiftsTest : testing::Test {
    struct Device {
        std::string member;
        TestFolder folder = {};
    };
    Device ada{"ada"}, bo{"bo"};
    // In seconds. The server reads it through the lambda in SetUp(), so adding to it moves the
    // server's clock at once, while play() leaves it alone.
    int64_t now = 1'800'000'000;
    // Declared before the run, so that it is destroyed after it: the last game still has its
    // server when it ends.
    std::unique_ptr<GameServer> server;
    std::unique_ptr<GameRun> run;
    // Set by playOn() and dereferenced by kill(), so a test has to call playOn() first.
    Device* currentDevice = nullptr;

    void SetUp() override
    {
        // The stream is a temporary that closes at the end of this statement, so the file is
        // complete before the server is given its path.
        std::ofstream(ada.folder.path() + "/friends.json")
            << R"({"ada": {"username": "Ada"}, "bo": {"username": "Bo"}, "cy": {"username": "Cy"},
                   "di": {"username": "Di"}, "ed": {"username": "Ed"}})";
        server = std::make_unique<GameServer>(GameServer::Options{.contentFolder = CONTENT_FOLDER,
                                                                  .friends = ada.folder.path() + "/friends.json",
                                                                  .now = [this] { return now; }});
    }
    void playOn(Device& device)
    {
        // An assignment alone would construct the new game before it destroys the old one, and two
        // would exist at once.
        run.reset();
        currentDevice = &device;
        run = std::make_unique<GameRun>(server->address(), device.folder);
        run->play(6);
        // A device that is still logged in from an earlier run skips the login, which makes this
        // usable as a plain restart too.
        if (Context::isFBConnected())
            return;
        run->command("login as " + device.member);
        CallsMap::current().loginUser();
        run->play(4);
        ASSERT_EQ(run->userId(), device.member);
    }
    void kill() { GameRun::kill(run, currentDevice->folder); }

    // Looks at the receiver's record on the server, so it works for friends who never play in a
    // test.
    size_t giftCount(const std::string& member) const { return server->playerRecord(member)["server"]["gifts"].size(); }
    static HelpersModel& helpers() { return HelpersModel::current(); }
    static bool canSendLife(const std::string& member) { return FriendsModel::current().canSendLife(member); }
};

TEST_F(GiftsTest, a_life_arrives_at_most_once_if_the_senders_game_is_killed)
{
    playOn(ada);
    // Each case has its own friend, because a life that was sent blocks the next one to the same
    // friend. The call takes effect on the server between 0.45 and 0.52 seconds.
    const struct {
        const char* to;
        double moment;
        size_t gifts;
    } cases[] = {{"bo", 0.1, 0}, {"cy", 0.45, 0}, {"di", 0.52, 1}, {"ed", 3, 1}};
    for (const auto& [to, moment, gifts] : cases) {
        FriendsModel::current().sendLife({to});
        run->play(moment);
        kill();
        playOn(ada);
        // Counted only after the restart, so that a second delivery by the new game would show as
        // 2. The sender's view has to agree with the server: 0 gifts means the life can be sent
        // again, 1 means it cannot.
        EXPECT_EQ(giftCount(to), gifts) << to;
        EXPECT_EQ(canSendLife(to), gifts == 0) << to;
    }
}

TEST_F(GiftsTest, gifts_that_are_sent_offline_arrive_later)
{
    playOn(ada);
    FriendsModel::current().sendLife({"bo"});
    // Earlier than the 0.45 seconds at which the test above still finds nothing on the server, so
    // the call is cut off on its way.
    run->play(0.3);
    run->command("network off");
    run->play(3);
    EXPECT_EQ(giftCount("bo"), 0u);
    kill();
    playOn(ada);
    EXPECT_EQ(giftCount("bo"), 1u);

    FriendsModel::current().sendLife({"cy"});
    // Between the 0.45 and 0.52 seconds of the first test, so the call is under way when the
    // response gets lost. A repeated call must not add a second gift.
    run->play(0.49);
    run->command("network deaf"); // the server receives the call, but its response is lost
    run->play(3);
    run->command("network on");
    run->play(5);
    EXPECT_EQ(giftCount("cy"), 1u);
}

TEST_F(GiftsTest, a_gift_is_received_once_on_any_network)
{
    for (const char* network : {"on", "off", "deaf"}) {
        // A day is longer than the twenty hours after which the same friend can get another life,
        // so each round can send one.
        now += 86'400;
        playOn(ada);
        FriendsModel::current().sendLife({"bo"});
        run->play(2);
        CallsMap::current().sendGifts("bomb", {"bo"});
        run->play(2);

        playOn(bo);
        ASSERT_EQ(helpers().messages().size(), 2u) << network;
        GameRun::reduceLivesTo(1);
        const int bombs = helpers().getAmount("bomb");
        run->play(1);
        // Changed only after the inbox has been loaded; with "off" or "deaf" from the start there
        // would be no messages to accept.
        run->command(std::string("network ") + network);
        // Goes through a copy, since accepting can change the list. Each gift is tapped twice to
        // show that the second tap adds nothing.
        for (const MessageVO& message : std::vector(helpers().messages()))
            for (int tap = 0; tap < 2; ++tap)
                helpers().acceptGift(message.gift, message.requestId);
        run->play(1);
        kill();

        playOn(bo);
        // One life was left and one was accepted, so 2; a double count would give 3. The restart
        // shows that the result does not only live in the killed game.
        EXPECT_EQ(LivesModel::current().fullLives(), 2) << network;
        EXPECT_EQ(helpers().getAmount("bomb"), bombs + 1) << network;
        EXPECT_TRUE(helpers().messages().empty()) << network;
    }
}

TEST_F(GiftsTest, several_gifts_can_be_sent_back_in_a_row)
{
    for (const char* sender : {"cy", "di", "ed"})
        server->createPlayer(sender);
    playOn(ada);
    const Value requests = Value::list();
    for (const char* sender : {"cy", "di", "ed"})
        requests.add(Value::record({{"id", sender},
                                    {"from", Value::record({{"id", sender}, {"name", sender}})},
                                    {"data", Value::record({{"gift", "life"}, {"qty", 1}})}}));
    helpers().registerMessages(requests);
    ASSERT_EQ(helpers().messages().size(), 3u);
    run->command("login cancel");
    helpers().sendGiftBack("cy");
    run->play(2);
    EXPECT_EQ(helpers().messages().size(), 3u) << "the player has cancelled the dialog";
    run->command("login ok");
    // The second "ed" must have no effect, which the count of exactly one gift at the end proves.
    for (const char* sender : {"cy", "di", "ed", "ed"})
        helpers().sendGiftBack(sender);
    EXPECT_FALSE(helpers().canSendGiftBack("ed")) << "it is already being sent";
    EXPECT_EQ(helpers().messages().size(), 3u);
    run->play(5);
    EXPECT_TRUE(helpers().messages().empty());
    for (const char* sender : {"cy", "di", "ed"})
        EXPECT_EQ(giftCount(sender), 1u) << sender;
}

TEST_F(GiftsTest, a_friend_can_get_another_life_after_twenty_hours_of_the_servers_time)
{
    playOn(ada);
    FriendsModel::current().sendLife({"bo"});
    run->play(2);
    EXPECT_FALSE(canSendLife("bo"));
    // Three days in milliseconds, far more than twenty hours, so a wait measured by the device's
    // clock would be over.
    Clock::current().setUnixTime(Clock::current().unixTime() + 3 * 86'400'000LL);
    run->play(3);
    EXPECT_FALSE(canSendLife("bo")) << "after a change of the device's clock";
    // Leaves 100 seconds of the wait. The server's clock then stands still, so the game itself has
    // to count down the rest: playOn() uses up a few seconds and the 101 below go past the end.
    now += 20 * 3600 - 100;
    playOn(ada);
    EXPECT_FALSE(canSendLife("bo")) << "after a restart, just before the time is over";
    run->play(101);
    EXPECT_TRUE(canSendLife("bo")) << "the time is over";
}

TEST_F(GiftsTest, a_life_can_be_sent_again_after_a_cancelled_or_failed_request)
{
    playOn(ada);
    for (const char* outcome : {"cancel", "fail"}) {
        run->command(std::string("login ") + outcome);
        FriendsModel::current().sendLife({"bo"});
        run->play(2);
        EXPECT_TRUE(canSendLife("bo")) << outcome;
    }
    run->command("login ok");
    FriendsModel::current().sendLife({"bo"});
    run->play(2);
    // Exactly one: neither the cancelled nor the failed attempt has left a gift behind that would
    // be delivered now.
    EXPECT_EQ(giftCount("bo"), 1u);
}

} // namespace
