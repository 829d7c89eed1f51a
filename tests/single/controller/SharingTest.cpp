/*
 * Checks what players share: lives for friends, scores compared with friends, and posts for the
 * social network. The fixture signs the player in against the test server, where two friends exist
 * already, and the tests then act through FriendsModel and CallsMap and let game time pass so that
 * requests get their answers. Gifts are counted in the records of the server, not in the game. The
 * posts go to a small HTTP server of their own, which runs on a second thread.
 */
#include "controller/Sharing.h"

#include "codec/Json.h"
#include "model/FriendsModel.h"
#include "services/CallsMap.h"
#include "single/GameTest.h"

#include <httplib.h>
#include <set>

namespace {

struct SharingTest : GameTest {
    /// The player signs in and has two friends who also play the game.
    void SetUp() override
    {
        // The friends have to exist before the player signs in, because the login brings the list
        // of friends.
        for (const char* name : {"kim", "ada"})
            server.createPlayer(name);
        GameTest::SetUp();
        CallsMap::current().loginUser();
        run->play(4);
        ASSERT_TRUE(Context::isFBConnected());
    }
    size_t giftCount(const std::string& name) const { return server.playerRecord(name)["server"]["gifts"].size(); }
};

TEST_F(SharingTest, friends_can_get_a_life_only_after_a_cooldown)
{
    FriendsModel& friends = FriendsModel::current();
    ASSERT_EQ(friends.gameFriends().size(), 2u);
    EXPECT_TRUE(friends.areFriendsForLives());
    run->command("login cancel"); // the player cancels the dialog of the social network
    friends.sendLife({"kim"});
    run->play(2);
    EXPECT_EQ(giftCount("kim"), 0u);
    run->command("login ok");
    // The second round falls into the cooldown, so the count stays at 1. The unknown id in the
    // same request must not stop the gift for the other friend.
    for (int i = 0; i < 2; ++i) {
        friends.sendLife({"kim", "nobody"});
        run->play(2);
        EXPECT_EQ(giftCount("kim"), 1u);
    }
    EXPECT_FALSE(FriendsModel::canSendLife(*friends.getFriendById("kim")));
    EXPECT_TRUE(FriendsModel::canSendLife(*friends.getFriendById("ada")));
    // After the restart the friends come from the server again, so the model can't know the
    // cooldown from memory.
    start();
    EXPECT_FALSE(FriendsModel::canSendLife(*FriendsModel::current().getFriendById("kim")))
        << "the server stores the cooldown";

    CallsMap::current().logoutUser();
    run->play(1);
    EXPECT_TRUE(FriendsModel::current().gameFriends().empty());
}

TEST_F(SharingTest, friends_are_ranked_by_their_scores)
{
    FriendsModel& friends = FriendsModel::current();
    // levelNums and highScores belong together by position: Bo has 50 points in level 1 and 70 in
    // level 2. The fourth friend has no scores, and the last entry has no userId and must be left
    // out.
    friends.loadGameFriends(
        Json::read(R"([{"userId": "2", "username": "Bo", "levelNums": [1, 2], "highScores": [50, 70]},
                                           {"userId": "1", "username": "Al", "levelNums": [1, 30001], "highScores": [50, 9]},
                                           {"userId": "3", "username": "Cy", "levelNums": [1], "highScores": [80]},
                                           {"userId": "4", "username": "Di"}, {"username": "nobody"}])")
            .value());
    UserModel::current().user()->levels[1].highScore = 50;
    std::string ranking;
    for (const FriendVO* player : friends.getTopScoresProvider(1))
        ranking += player->username + " ";
    // Three players share 50 points; the friends come before the player himself, who has no name
    // here. Di is missing because she has no score in this level.
    EXPECT_EQ(ranking, "Cy Al Bo Anonymous ");
    EXPECT_EQ(friends.getLevelOpponent(1)->username, "Cy");
    EXPECT_FALSE(friends.getLevelOpponent(5));
    // Al and Cy have reached level 1; Al's 30001 is the number of a house and doesn't move him
    // further. Bo is at level 2, and Di, who has won nothing, is found at level 0.
    EXPECT_EQ(friends.getLevelFriends(1).size(), 2u) << "scores in houses don't count";
    EXPECT_EQ(friends.getLevelFriends(0).front()->username, "Di");
    EXPECT_EQ(friends.getBestScore("2", 2), 70);
}

TEST_F(SharingTest, each_post_is_sent_to_its_address)
{
    std::set<std::string> posts; // a set, because parallel requests can arrive in any order
    httplib::Server network;
    network.new_task_queue = [] { return new httplib::ThreadPool(1); }; // handles one request after the other
    network.set_keep_alive_max_count(1);                                // otherwise `stop` waits for open connections
    // This handler runs on the thread of the server. It keeps the last part of the path and the
    // data, so one string shows both the address and the content of a post.
    network.Post("/service_og_post.php/.*", [&posts](const httplib::Request& request, httplib::Response& response) {
        posts.insert(request.path.substr(request.path.rfind('/') + 1) + " " + request.get_param_value("data"));
        response.set_content("true", "application/json");
    });
    // The port is chosen before the thread starts, because the address of the API needs it right
    // away.
    const int port = network.bind_to_any_port("127.0.0.1");
    std::thread thread([&network] { network.listen_after_bind(); });
    ServiceCaller::API_PATH = "http://127.0.0.1:" + std::to_string(port);
    CallsMap& calls = CallsMap::current();
    calls.shareLevelComplete(7);
    calls.shareUnlockLandmark(2);
    calls.sharePassFriend("kim", "Kim", 9);
    calls.shareWinBonus();
    run->play(1);
    // Without the permission, posts about gates are kept back, while the four others have already
    // been sent.
    run->command("login fail");
    calls.requestPublishPermissions("publish_actions");
    run->play(1);
    calls.shareOpenGate(1);
    calls.shareOpenGate(2); // replaces the first post about a gate
    run->play(1);
    EXPECT_EQ(posts.size(), 4u) << "posts about gates wait for the permission";
    run->command("login ok");
    calls.requestPublishPermissions("publish_actions");
    run->play(1);
    EXPECT_EQ(posts,
              (std::set<std::string>{R"(complete_level {"type":"level","id":7})", // type and data of each post
                                     R"(unlock_landmark {"type":"landmark","id":2})",
                                     R"(passFriend {"type":"passFriend","id":"kim","user_name":"Kim","level":9})",
                                     R"(win_bonus {"type":"bonus"})", R"(unlock_gate {"type":"gate","id":2})"}));
    // listen_after_bind returns only after stop(), so join() would wait forever if it came first.
    network.stop();
    thread.join();
}

} // namespace
