/*
 * Sends requests to a running game server and checks the answers and the player records that it
 * stores. A test gets an account from createGuest or startGame, reports calls for it, and then
 * reads the result from the next start of the game or directly from the server's record. The tests
 * share some state with their helpers: the clock in now, the secrets that go with each user's
 * requests, the list of problems, and a folder with the database and the content. Calling start()
 * again replaces the server but keeps that folder, so only stored data survives. Tests of refused
 * requests compare the record's text before and after.
 */
#include "Database.h"
#include "ShippedTables.h"
#include "codec/Amf3.h"
#include "codec/Hash.h"
#include "codec/Zlib.h"
#include "server/ServerTest.h"

#include <set>

namespace {

using GameServerTest = ServerTest;

TEST_F(GameServerTest, a_new_account_is_kept_when_the_server_restarts)
{
    // A start with the id "unidentified" creates a guest, and the answer carries the new id.
    const Value first = startGame("unidentified");
    const std::string guest = first["userData"]["userId"].text();
    EXPECT_TRUE(guest.starts_with("GUEST")) << guest;
    EXPECT_NE(createGuest(), guest);
    EXPECT_TRUE(first["firstRun"]);
    EXPECT_EQ(first["currentTime"].integer(), START_TIME);

    reportCall(guest, "addCoins", R"({"amount": 70})");
    reportCall(guest, "single/saveUserData", R"({"levelNo": 1, "score": 900, "stars": 1})");
    // From here on, everything must come from the database.
    start();
    const Value second = startGame(guest);
    EXPECT_EQ(second["userData"]["userId"], guest);
    // A new account has 500 coins. The report adds 70, and the first star of level 1 pays 10.
    EXPECT_EQ(second["userData"]["coins"].integer(), 580);
    EXPECT_FALSE(second["firstRun"]);
}

/// For each case: the calls that a player reports, and where the next start of the game finds the result.
TEST_F(GameServerTest, reported_calls_change_the_record_for_the_next_start)
{
    // The path is followed key by key through the answer of the next start, and the value found
    // there is compared as JSON text, so the order of fields counts too. In the first case 500 +
    // 30 - 10 gives 520. In the second, removing 9000 stops at 0, and 5 coins are added to that.
    // Keys are counted by the houses in their info: "1,", "1,2,", "1," and "1,3," make three keys,
    // not four.
    const struct {
        std::vector<std::pair<const char*, const char*>> calls;
        std::vector<const char*> path;
        const char* expected;
    } cases[] = {
        {{{"addCoins", R"({"amount": 30})"}, {"removeCoins", R"({"amount": 10})"}}, {"userData", "coins"}, "520"},
        {{{"removeCoins", R"({"amount": 9000})"}, {"addCoins", R"({"amount": 5})"}}, {"userData", "coins"}, "5"},
        {{{"addCoins", R"({"amount": -9})"}}, {"userData", "coins"}, "500"},
        // Coins are only paid for new stars: one for the first victory, two for the second, none for the third.
        {{{"single/saveUserData", R"({"levelNo": 7, "score": 50, "stars": 1})"},
          {"single/saveUserData", R"({"levelNo": 7, "score": 80, "stars": 3})"},
          {"single/saveUserData", R"({"levelNo": 7, "score": 60, "stars": 2})"}},
         {"userData", "coins"},
         "530"},
        {{{"single/saveUserData", R"({"levelNo": 7, "score": 80, "stars": 3})"},
          {"single/saveUserData", R"({"levelNo": 9, "score": 60, "stars": 2})"},
          {"single/saveUserData", R"({"levelNo": 7, "score": 60, "stars": 2})"}},
         {"userData", "highScores"},
         "[80,60]"},
        // The level was played for its second chest: lost closely, then won in 95 seconds after an easy deal.
        {{{"single/saveUserData", R"({"levelNo": 7, "fails": true, "fuuu": true, "difficulty": 1})"},
          {"single/saveUserData",
           R"({"levelNo": 7, "score": 60, "stars": 1, "difficulty": 1, "rig_mode": 2, "ttf": 95})"}},
         {"userData", "difficulty"},
         "[[null,[1,1,0,0,2,95]]]"},
        {{{"addItem", R"({"item": "key", "amount": 1, "info": "1,"})"},
          {"addItem", R"({"item": "key", "amount": 1, "info": "1,2,"})"}},
         {"items"},
         R"([{"name":"key","amount":2,"info":"1,2,"}])"},
        {{{"addItem", R"({"item": "key", "amount": 1, "info": "1,"})"},
          {"addItem", R"({"item_list": [{"item": "key", "amount": 2, "info": "1,2,"}]})"}},
         {"items"},
         R"([{"name":"key","amount":2,"info":"1,2,"}])"},
        // Two devices have won the same house, and each has won another one.
        {{{"addItem", R"({"item": "key", "amount": 1, "info": "1,"})"},
          {"addItem", R"({"item": "key", "amount": 1, "info": "1,2,"})"},
          {"addItem", R"({"item": "key", "amount": 1, "info": "1,"})"},
          {"addItem", R"({"item": "key", "amount": 1, "info": "1,3,"})"}},
         {"items"},
         R"([{"name":"key","amount":3,"info":"1,2,3,"}])"},
        {{{"addItem", R"({"item": "chest", "amount": 2, "info": "1_1,"})"},
          {"removeItem", R"({"item_list": ["chest"]})"}},
         {"items"},
         R"([{"name":"chest","amount":0,"info":""}])"},
        {{{"addHelper", R"({"helper": "bomb", "amount": 3})"},
          {"addHelper", R"({"helper": "bomb"})"},
          {"removeHelper", R"({"helper": "bomb"})"}},
         {"helpers"},
         R"([{"name":"bomb","amount":3}])"},
        {{{"rateGame", R"({"platform": "iOS"})"}, {"rateGame", R"({"platform": "iOS"})"}},
         {"userData", "coins"},
         "600"},
        {{{"setStoryNo", R"({"storyNo": 4})"}, {"setStoryNo", R"({"storyNo": 2})"}}, {"profile", "storyNo"}, "4"},
        {{{"awardTrophy", R"({"trophyId": 4})"}, {"awardTrophy", R"({"trophyId": 4})"}},
         {"profile", "trophies"},
         "[4]"},
        {{{"setTutorialStep", R"({"tutorialStep": "level1_1"})"}}, {"tutorials"}, R"({"level1_1":true})"},
        {{{"changeLocale", R"({"locale": "el"})"}}, {"userData", "locale"}, R"("el")"},
        {{{"customData", R"({"data": {"finishedZoneTimestamp": 77, "coins": 9}})"}},
         {"userData", "finishedZoneTimestamp"},
         "77"},
        {{{"storePoiData", R"({"data": {"levelId": 2, "time": 90, "entries": 1}})"},
          {"storePoiData", R"({"data": {"levelId": 2, "time": 70, "entries": 0}})"}},
         {"profile", "poiTime"},
         R"([{"levelId":2,"time":70,"entries":0}])"},
    };
    for (const auto& [calls, path, expected] : cases) {
        // A fresh guest for each case keeps the results independent and the balance at 500.
        const std::string guest = createGuest();
        Value batch = Value::list();
        for (const auto& [endpoint, params] : calls)
            batch.add(Value::record({{"endpoint", endpoint}, {"params", Json::read(params).value()}}));
        // All calls of a case travel in one batch, so they must take effect in the order of the
        // list.
        EXPECT_TRUE(call("processCalls", guest, Json::write(batch)).value()) << calls[0].first;
        Value found = startGame(guest);
        for (const char* key : path)
            found = found[key];
        EXPECT_EQ(Json::write(found), expected) << calls[0].first;
    }
}

TEST_F(GameServerTest, lives_are_spent_and_grow_again)
{
    const std::string guest = createGuest();
    // Each reading is a complete start of the game, which works out the lives for the current
    // value of now.
    const auto lives = [&] { return startGame(guest)["lives"]["lives"].number(); };
    for (int i = 0; i < 6; ++i)
        reportCall(guest, "single/removeLife", R"({"level": 1})");
    // There were only four lives for the six calls, and the number must stop at zero.
    EXPECT_EQ(lives(), 0);
    now += 900;
    // A life takes 600 seconds to grow, so 900 seconds give one and a half.
    EXPECT_EQ(lives(), 1.5);
    reportCall(guest, "single/addLife", "{}");
    // The half that has already grown must not be lost when a whole life is added.
    EXPECT_EQ(lives(), 2.5);
    for (int slot = 0; slot < 4; ++slot)
        reportCall(guest, "single/addLife", R"({"isRefill": true})");
    EXPECT_EQ(lives(), 4) << "the game sends one call for each slot, which must only fill the slots";
    reportCall(guest, "single/removeLife", R"({"level": 1})");
    // This is time for more than 160 lives, but growth ends when the four slots are full.
    now += 100'000;
    EXPECT_EQ(lives(), 4);
    // Without isRefill the call may go beyond the four slots.
    reportCall(guest, "single/addLife", "{}");
    EXPECT_EQ(lives(), 5) << "a victory must return the life, although all slots are full again";
    now -= 50'000;
    EXPECT_EQ(lives(), 5) << "no life may be lost if the server's clock is set back";
}

TEST_F(GameServerTest, a_batch_with_a_thousand_calls_is_accepted)
{
    const std::string guest = createGuest();
    Value batch = Value::list();
    for (int level = 1; level <= 1000; ++level)
        batch.add(
            Value::record({{"endpoint", "single/saveUserData"},
                           {"params", Value::record({{"levelNo", level}, {"score", 10 * level}, {"stars", 1}})}}));
    EXPECT_EQ(call("processCalls", guest, Json::write(batch)).status, 200);
    // The scores are a list of the levels played, not indexed by level number. Level 1000 is at
    // index 999 only because all levels before it were played too.
    EXPECT_EQ(server->playerRecord(guest)["userData"]["highScores"][999].integer(), 10'000);
}

TEST_F(GameServerTest, a_call_for_an_unknown_event_is_logged_and_changes_nothing)
{
    const std::string guest = createGuest(), before = storedRecordText(guest);
    // The call counts as handled although no such event exists, so the game does not have to send
    // it again.
    EXPECT_TRUE(reportCall(guest, "LiveOpsAckEvent", R"({"eventId":3})").value());
    EXPECT_EQ(storedRecordText(guest), before);
    // The log must have exactly this entry before the next line may look into it.
    ASSERT_EQ(server->receivedCalls().size(), 1u);
    EXPECT_EQ(server->receivedCalls()[0].params, R"({"eventId":3})");
}

TEST_F(GameServerTest, each_unknown_call_is_reported_once)
{
    const std::string guest = createGuest();
    // The second round sends the same two calls again, which must add nothing to the list of
    // problems.
    for (int time = 0; time < 2; ++time) {
        EXPECT_EQ(reportCall(guest, "addCoinz", R"({"amount": 5})").status, 200)
            << "a refused call would be repeated forever";
        // The game waits for the answer to a direct call like this one, so here the unknown name
        // is refused with 404.
        EXPECT_EQ(call("single/getLifes", guest, "{}").status, 404);
    }
    EXPECT_EQ(problems,
              (std::vector<std::string>{R"(The game calls "addCoinz", which the server does not know)",
                                        R"(The game calls "single/getLifes", which the server does not know)"}));
}

TEST_F(GameServerTest, a_guest_is_merged_once)
{
    const std::string guest = createGuest();
    startGame(MEMBER_ID, MEMBER_LOGIN);
    reportCall(MEMBER_ID, "addItem", R"({"item": "key", "amount": 2, "info": "1,3,"})");
    // Houses 1 and 3 of the member and 1, 2 and 13 of the guest make four keys. The 13 must not be
    // taken for the 3 that the member has.
    reportCall(guest, "addItem", R"({"item": "key", "amount": 3, "info": "1,2,13,"})");
    reportCall(guest, "single/saveUserData", R"({"levelNo": 3, "score": 40, "stars": 2})");
    reportCall(guest, "setTutorialStep", R"({"tutorialStep": "level1_1"})");

    EXPECT_TRUE(mergeGuest(MEMBER_ID, guest).value());
    const Value member = startGame(MEMBER_ID, MEMBER_LOGIN);
    EXPECT_EQ(member["userData"]["userId"], MEMBER_ID);
    // The member has played no level, so the guest's two stars for level 3 become the only entry.
    EXPECT_EQ(Json::write(member["userData"]["levelStars"]), "[2]");
    EXPECT_EQ(Json::write(member["items"]), R"([{"name":"key","amount":4,"info":"1,3,2,13,"}])");
    EXPECT_TRUE(member["tutorials"]["level1_1"]);
    // The merge removes the guest's own record, so the progress exists only once.
    EXPECT_TRUE(server->playerRecord(guest).isNone());

    const std::string before = storedRecordText(MEMBER_ID);
    EXPECT_TRUE(mergeGuest(MEMBER_ID, guest).value()) << "the game repeats the call if the first response was lost";
    EXPECT_EQ(storedRecordText(MEMBER_ID), before);
}

TEST_F(GameServerTest, a_guest_is_only_merged_with_a_valid_login)
{
    const std::string guest = createGuest(), other = createGuest(), before = storedRecordText(guest);
    startGame(MEMBER_ID, MEMBER_LOGIN);
    // Each row breaks one condition. The first and last name a guest as the receiver, the second
    // and third have a wrong or an empty token, the fourth merges the member into itself, and the
    // fifth gives only "GUEST" as the guest's id.
    const struct {
        std::string user, guest, token;
    } cases[] = {{other, guest, "stand-in"},         {MEMBER_ID, guest, "guessed"},    {MEMBER_ID, guest, ""},
                 {MEMBER_ID, MEMBER_ID, "stand-in"}, {MEMBER_ID, "GUEST", "stand-in"}, {guest, guest, "stand-in"}};
    const std::string member = storedRecordText(MEMBER_ID);
    for (const auto& [user, from, token] : cases) {
        EXPECT_EQ(mergeGuest(user, from, token).status, 400) << user << " " << from;
        // Both sides are compared after each attempt, because a merge that fails halfway could
        // change just one of them.
        EXPECT_EQ(storedRecordText(guest), before);
        EXPECT_EQ(storedRecordText(MEMBER_ID), member);
    }
    EXPECT_EQ(call("single/initGame", "200300400", MEMBER_LOGIN).status, 403) << "the token belongs to another player";
    EXPECT_EQ(call("single/initGame", MEMBER_ID, R"({"token": "guessed"})").status, 403);
}

TEST_F(GameServerTest, a_repeated_batch_counts_once)
{
    const std::string guest = createGuest(), coins = R"([{"endpoint": "addCoins", "params": {"amount": 70}}])";
    // The request is built by hand because the test must choose the MESSAGEID that marks a batch
    // as a repetition.
    const auto report = [&](const std::string& user, const std::string& id) {
        httplib::Headers headers = authHeaders(user);
        headers.emplace("MESSAGEID", id);
        return post("/api/processCalls", headers, {{"data", coins}}).status;
    };
    // Reads the record directly, so that no start of the game comes between the batches.
    const auto has = [&](const std::string& user) { return server->playerRecord(user)["userData"]["coins"].integer(); };
    // The second "aaaaaaaa" is still answered with 200 but adds nothing, so two batches of 70
    // count: 500 + 140 = 640.
    for (const char* id : {"aaaaaaaa", "aaaaaaaa", "bbbbbbbb"})
        EXPECT_EQ(report(guest, id), 200);
    EXPECT_EQ(has(guest), 640);
    // The ids of handled batches must be stored with the data, or a batch repeated after a restart
    // would count again.
    start();
    EXPECT_EQ(report(guest, "aaaaaaaa"), 200);
    EXPECT_EQ(has(guest), 640);

    startGame(MEMBER_ID, MEMBER_LOGIN);
    // The merge brings over the 140 coins that the guest gained, not its first 500, and also the
    // ids of its batches.
    mergeGuest(MEMBER_ID, guest);
    EXPECT_EQ(report(MEMBER_ID, "bbbbbbbb"), 200) << "the account repeats a batch whose response the guest did not get";
    EXPECT_EQ(has(MEMBER_ID), 640);
}

TEST_F(GameServerTest, calls_of_unknown_players_get_status_404)
{
    EXPECT_EQ(reportCall("GUESTnobody", "addCoins", R"({"amount": 70})").status, 404);
    const std::string guest = createGuest();
    startGame(MEMBER_ID, MEMBER_LOGIN);
    mergeGuest(MEMBER_ID, guest);
    // The guest's id is unknown again after the merge, although the request still carries its
    // former secret.
    EXPECT_EQ(reportCall(guest, "addCoins", R"({"amount": 70})").status, 404);
    // Calls of unknown players do not even reach the log.
    EXPECT_TRUE(server->receivedCalls().empty());
}

TEST_F(GameServerTest, requests_without_the_players_secret_are_refused)
{
    const std::string guest = createGuest(), other = createGuest();
    startGame(MEMBER_ID, MEMBER_LOGIN);
    const std::string before = storedRecordText(guest), account = storedRecordText(MEMBER_ID), own = secrets[guest];
    // The four candidates are no secret, a guess, the valid secret of another player, and the
    // right one without its first character. The list is filled before the loop starts, so the
    // changes to the map below do not affect it.
    for (const std::string& secret : {std::string(), std::string("guessed"), secrets[other], own.substr(1)}) {
        secrets[guest] = secrets[MEMBER_ID] = secret;
        for (const std::string& user : {guest, MEMBER_ID}) {
            EXPECT_EQ(reportCall(user, "addCoins", R"({"amount": 5})").status, 403) << secret;
            EXPECT_EQ(call("single/getLives", user, "{}").status, 403) << secret;
        }
        EXPECT_EQ(call("single/initGame", MEMBER_ID, "{}").status, 403) << secret;
        // A start with a wrong secret is not refused. It answers with a different account, so the
        // game can still be played.
        EXPECT_NE(startGame(guest)["userData"]["userId"], guest) << secret;
        EXPECT_EQ(mergeGuest(MEMBER_ID, guest).status, 400)
            << "without the guest's secret, nobody may take the guest's progress";
    }
    EXPECT_EQ(storedRecordText(guest), before);
    EXPECT_EQ(storedRecordText(MEMBER_ID), account);
    secrets[guest] = own;
    // The refused requests must not have replaced or blocked the guest's real secret.
    EXPECT_TRUE(reportCall(guest, "addCoins", R"({"amount": 5})").value());
    EXPECT_FALSE(startGame(guest).has("secret")) << "the game already has a secret";
}

TEST_F(GameServerTest, each_device_that_signs_in_has_a_secret_of_its_own)
{
    startGame(MEMBER_ID, MEMBER_LOGIN);
    const std::string first = secrets[MEMBER_ID];
    // With no secrets left, the next start acts like a second device.
    secrets.clear();
    // The login alone leads to the member's account, although this device names no user.
    startGame("unidentified", MEMBER_LOGIN);
    EXPECT_NE(secrets[MEMBER_ID], first);
    // Signing in on the second device must leave the first one signed in, so both secrets have to
    // work.
    for (const std::string& secret : {first, secrets[MEMBER_ID]}) {
        secrets[MEMBER_ID] = secret;
        EXPECT_EQ(reportCall(MEMBER_ID, "addCoins", R"({"amount": 5})").status, 200);
    }
}

TEST_F(GameServerTest, an_account_without_a_secret_gets_one_at_its_next_start)
{
    server->createPlayer("GUEST1"); // creates an account without a secret, as from an earlier version
    // Reports with whatever secret the test holds for the account at that moment, which is none at
    // first.
    const auto add = [&] { return reportCall("GUEST1", "addCoins", R"({"amount": 5})").status; };
    EXPECT_EQ(add(), 200) << "queued calls are sent before the game gets its secret";
    startGame("GUEST1");
    secrets.clear(); // as if the response with the secret was lost
    // The server has given out a secret, but no request has used it yet, so calls without it are
    // still accepted.
    EXPECT_EQ(add(), 200);
    startGame("GUEST1");
    // This is the first call with the secret, and from now on the account is closed to requests
    // without it.
    EXPECT_EQ(add(), 200);
    secrets.clear();
    EXPECT_EQ(add(), 403) << "the game has used its secret, so requests without it must be refused";
}

/// Happens if a guest's data were copied to a new phone and the player then signs in on one of the two.
TEST_F(GameServerTest, a_guest_on_two_devices_is_merged_twice_and_each_coin_counts_once)
{
    const std::string guest = createGuest();
    reportCall(guest, "addCoins", R"({"amount": 100})");
    reportCall(guest, "addHelper", R"({"helper": "bomb", "amount": 3})");
    startGame(MEMBER_ID, MEMBER_LOGIN);
    ASSERT_TRUE(mergeGuest(MEMBER_ID, guest).value());
    const auto coins = [&] { return server->playerRecord(MEMBER_ID)["userData"]["coins"].integer(); };
    EXPECT_EQ(coins(), 600);

    // The guest was merged, but this device still has its secret. It gets a new guest that starts
    // with a copy of the member's progress.
    const Value other = startGame(guest);
    const std::string second = other["userData"]["userId"].text();
    EXPECT_NE(second, guest);
    // The game learns from this field which guest the new account replaces.
    EXPECT_EQ(other["wasGuest"], guest);
    EXPECT_EQ(other["userData"]["coins"].integer(), 600);
    reportCall(second, "removeCoins", R"({"amount": 40})");
    reportCall(second, "addHelper", R"({"helper": "bomb"})");
    ASSERT_TRUE(mergeGuest(MEMBER_ID, second).value()) << "the player also signs in on the second device";
    // Only the change since the copy is merged: 600 - 40 = 560. Adding the balances would give
    // 1160.
    EXPECT_EQ(coins(), 560);
    // The second device added one bomb to the three that it got with the copy, so the total is 4,
    // not 7.
    EXPECT_EQ(Json::write(server->playerRecord(MEMBER_ID)["helpers"]), R"([{"name":"bomb","amount":4}])");

    // The same start as above, but now without the secret that proves who owned the guest.
    secrets.clear();
    EXPECT_FALSE(startGame(guest).has("wasGuest")) << "the guest's id alone must not give access to the progress";
}

TEST_F(GameServerTest, login_tokens_are_not_stored)
{
    startGame(MEMBER_ID, MEMBER_LOGIN);
    reportCall(MEMBER_ID, "single/sendLives", R"({"sendFriends": ["kim"], "token": "stand-in"})");
    // Only the token is taken out of the logged parameters, and the list of friends stays.
    EXPECT_EQ(server->receivedCalls()[0].params, R"({"sendFriends":["kim"]})");
}

TEST_F(GameServerTest, two_servers_can_use_one_database)
{
    const std::string guest = createGuest();
    // Both servers open the same file, so neither may rely on a copy of a record that it read
    // earlier.
    GameServer other({.databaseFile = folder.path() + "/players.db"});
    const httplib::Headers headers = authHeaders(guest);
    std::vector<std::thread> players;
    // The thread copies the port because the loop variable changes. It can refer to the headers
    // because both threads are joined before they go out of scope.
    for (const int port : {server->port(), other.port()})
        players.emplace_back([&headers, port] {
            httplib::Client client = connectTo(port);
            for (int i = 0; i < 100; ++i)
                client.Post("/api/processCalls", headers,
                            httplib::Params{{"data", R"([{"endpoint": "addCoins", "params": {"amount": 1}}])"}});
        });
    for (std::thread& player : players)
        player.join();
    // Two threads with 100 calls each add 200 to the first 500. An update that one server
    // overwrites would make the sum smaller.
    EXPECT_EQ(server->playerRecord(guest)["userData"]["coins"].integer(), 700);
}

TEST_F(GameServerTest, a_taken_port_is_an_error)
{
    // The fixture's server still holds this port while the second one is being built.
    EXPECT_THROW(GameServer({.port = server->port()}), std::runtime_error);
}

/// A small compressed request can become very large when it is decompressed.
TEST_F(GameServerTest, compressed_requests_have_the_same_size_limit)
{
    const std::string guest = createGuest(), zeros(200'000'000, '0');
    // The local variable hides the fixture's method of the same name, hence the "this".
    httplib::Client client = this->client();
    client.set_compress(true);
    const auto answer = client.Post("/api/processCalls", authHeaders(guest), "data=" + zeros, "text/plain");
    // The server may close the connection before the client has sent everything, so a missing
    // answer is fine too. The message reads the status only if the check fails, and then there is
    // an answer.
    EXPECT_TRUE(!answer || answer->status == 413) << answer->status;
}

/// The server gives up slow connections only after ten seconds each, so the test would time out if new ones had to wait
/// for them.
TEST_F(GameServerTest, slow_and_idle_connections_do_not_block_others)
{
    // Plain sockets are needed here, because an HTTP client would finish its requests.
    std::vector<int> connections;
    sockaddr_in place = {.sin_family = AF_INET, .sin_port = htons(static_cast<uint16_t>(server->port()))};
    place.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    for (int i = 0; i < 700; ++i) {
        connections.push_back(socket(AF_INET, SOCK_STREAM, 0));
        ASSERT_EQ(connect(connections.back(), reinterpret_cast<sockaddr*>(&place), sizeof(place)), 0);
        // The header announces 100 bytes, but only the four of "data" follow, so the server keeps
        // waiting for the rest.
        const std::string half = "POST /api/processCalls HTTP/1.1\r\nContent-Length: 100\r\n\r\ndata";
        // Every eighth connection sends nothing at all, which makes 88 idle and 612 half-finished
        // ones. MSG_NOSIGNAL keeps the test alive if the server has already closed a connection.
        if (i % 8 > 0)
            send(connections.back(), half.data(), half.size(), MSG_NOSIGNAL);
    }
    // All 700 connections are still open while these accounts are created.
    for (int i = 0; i < 10; ++i)
        EXPECT_FALSE(createGuest().empty());
    for (const int connection : connections)
        close(connection);
}

TEST_F(GameServerTest, invalid_requests_are_refused_and_change_nothing)
{
    const std::string guest = createGuest(), before = storedRecordText(guest);
    // This valid call comes first in most of the batches below. If a batch were applied up to its
    // fault, the guest would have five more coins.
    const std::string good = R"({"endpoint": "addCoins", "params": {"amount": 5}})";
    const std::string deep(600, '['), large(5'000'000, ' ');
    std::string names;
    // The list of 50,000 items is closed with a 7, so its fault is found only at the very end.
    for (int i = 0; i < 50'000; ++i)
        names += R"({"item": "item)" + std::to_string(i) + R"("},)";
    // Status 400 stands for a request that can't be read or has a wrong form, 413 for one that is
    // too large, and 404 for an unknown endpoint. The helper's name of 1,100,000 characters is too
    // large as well, although that request is much smaller than the one with 5,000,000 spaces.
    const struct {
        std::string endpoint, user, data;
        int status;
    } cases[] = {
        {"processCalls", "", "[" + good + "]", 400},
        {"processCalls", std::string(300, 'x'), "[" + good + "]", 400},
        {"processCalls", guest, "", 400},
        {"processCalls", guest, "[" + good, 400},
        {"processCalls", guest, good, 400},
        {"processCalls", guest, "[" + good + ", 7]", 400},
        {"processCalls", guest, "[" + good + R"(, {"endpoint": 7}])", 400},
        {"processCalls", guest, "[" + good + R"(, {"endpoint": ")" + std::string(300, 'x') + R"("}])", 400},
        {"processCalls", guest, "[" + good + "," + deep + std::string(600, ']') + "]", 400},
        {"processCalls", guest, "[" + good + large + "]", 413},
        {"processCalls", guest,
         "[" + good + R"(, {"endpoint": "addHelper", "params": {"helper": ")" + std::string(1'100'000, 'x') + R"("}}])",
         413},
        {"processCalls", guest, R"([{"endpoint": "addItem", "params": {"item_list": [)" + names + "7]}}]", 400},
        {"noSuchCall", guest, "{}", 404},
        {"../files", guest, "{}", 404},
    };
    for (const auto& [endpoint, user, data, status] : cases) {
        EXPECT_EQ(call(endpoint, user, data).status, status) << endpoint << " " << data.substr(0, 100);
        EXPECT_EQ(storedRecordText(guest), before) << data.substr(0, 100);
    }
    httplib::Client attacker = client();
    // The content is valid, but it comes as a multipart form, which the server does not take.
    const httplib::MultipartFormDataItems parts = {{"data", "[" + good + "]", "", ""}};
    EXPECT_EQ(attacker.Post("/api/processCalls", authHeaders(guest), parts)->status, 400);
    // These bodies have no field "data", an empty one, a broken percent code, a similar name, or
    // bytes that are not UTF-8.
    for (const char* body : {"", "data", "data=%", "data=%5", "data=%zz", "&&=&", "xdata=[]", "data=\xff\xfe"})
        EXPECT_EQ(
            attacker.Post("/api/processCalls", authHeaders(guest), body, "application/x-www-form-urlencoded")->status,
            400)
            << body;
    EXPECT_EQ(storedRecordText(guest), before);
    // Not even the valid first call of a refused batch may appear in the log.
    EXPECT_TRUE(server->receivedCalls().empty());
    EXPECT_EQ(get("/api/processCalls").status, 404);
}

/// Valid calls with parameters of wrong types, extreme numbers or SQL.
TEST_F(GameServerTest, invalid_parameters_do_no_harm)
{
    const std::string guest = createGuest(), other = createGuest(), before = storedRecordText(other);
    // Each text is valid JSON, so the batch itself is accepted and the fault only shows when a
    // call uses its parameters.
    const char* contents[] = {"null",
                              "7",
                              "[]",
                              R"("text")",
                              R"({"amount": 1e308, "levelNo": 1e308, "storyNo": -1e308})",
                              R"({"levelNo": 1, "stars": 1e9, "score": -5, "difficulty": 1e9, "rig_mode": "x"})",
                              R"({"item": {"a": 1}, "item_list": [null, 7, [[]], {"item": []}], "helper": []})",
                              R"({"item": "'); DROP TABLE players; --", "amount": 1, "info": {"a": [1]}})",
                              R"({"data": [], "platform": "__proto__", "tutorialStep": null, "trophyId": {}})"};
    // Every endpoint gets every text, also those meant for other calls, which makes 18 * 9 = 162
    // calls for one guest.
    for (const char* endpoint :
         {"addCoins", "removeCoins", "removeCash", "changeLocale", "setTutorialStep", "setStoryNo", "awardTrophy",
          "rateGame", "customData", "storePoiData", "single/saveUserData", "single/removeLife", "single/addLife",
          "addHelper", "removeHelper", "addItem", "removeItem", "'; DELETE FROM players; --"})
        for (const char* params : contents)
            EXPECT_EQ(reportCall(guest, endpoint, params).status, 200) << endpoint << " " << params;
    const Value user = startGame(guest)["userData"];
    EXPECT_EQ(user["userId"], guest);
    // Adding 1e308 coins must end at a limit instead of overflowing.
    EXPECT_LE(user["coins"].integer(), 2'000'000'000);
    // A level number of 1e308 leaves no entry, so level 1 is the only one in the record.
    EXPECT_EQ(Json::write(user["levelNums"]), "[1]");
    // The 1e9 stars are reduced to the three that a level can have.
    EXPECT_EQ(Json::write(user["levelStars"]), "[3]");
    // As part of an SQL text, this id would match every player. It has to be looked up as a plain
    // value, which finds nobody.
    EXPECT_EQ(reportCall("' OR '1'='1", "addCoins", R"({"amount": 5})").status, 404);
    EXPECT_EQ(storedRecordText(other), before);
}

TEST_F(GameServerTest, with_a_key_only_signed_requests_are_accepted)
{
    const std::string guest = createGuest(), before = storedRecordText(guest), key = "0123456789abcdef";
    start(key);
    const std::string data = R"([{"endpoint": "addCoins", "params": {"amount": 5}}])";
    // The signature is the HMAC-SHA256 of the user, the data and the message id in this order,
    // written in hex. An empty message id is signed as "null".
    const auto sign = [&](const std::string& text) { return Hash::hex(Hash::hmacSha256(key, text)); };
    // The refused rows have no signature, a wrong one, or one for another user, other data or
    // another message id. The two accepted rows must stay at the end, because they change the
    // record that the others are compared with.
    const struct {
        std::string messageId, signature;
        int status;
    } cases[] = {{"", "", 403},
                 {"", "0", 403},
                 {"", sign("somebody" + data + "null"), 403},
                 {"", sign(guest + "[]null"), 403},
                 {"abcdefgh", sign(guest + data + "null"), 403},
                 {"abcdefgh", sign(guest + data + "abcdefgh"), 200},
                 {"", sign(guest + data + "null"), 200}};
    for (const auto& [messageId, signature, status] : cases) {
        httplib::Headers headers = authHeaders(guest);
        headers.insert({{"MESSAGEID", messageId}, {"SIGNATURE", signature}});
        EXPECT_EQ(post("/api/processCalls", headers, {{"data", data}}).status, status) << messageId;
        if (status != 200) {
            EXPECT_EQ(storedRecordText(guest), before);
        }
    }
    // Both accepted requests have added five coins to the 500.
    EXPECT_EQ(server->playerRecord(guest)["userData"]["coins"].integer(), 510);
}

TEST_F(GameServerTest, only_files_of_the_content_can_be_downloaded)
{
    const Value old = startGame("unidentified");
    const std::string base = old["assetsPath"].text(), host = "http://127.0.0.1:" + std::to_string(server->port());
    ASSERT_TRUE(base.starts_with(host));
    // The answer holds a complete address, but get() takes only the path, so the host is cut off.
    // The folder of the game's version comes after it.
    const std::string path = base.substr(host.size()) + "v15.1";
    EXPECT_EQ(get(path + "/assets/mobileData.bin?rev=7").body, "the game's data");
    // The paths try to leave the content folder with plain dots, encoded dots, an encoded slash
    // and a double slash. One of them aims at the database, which lies next to that folder.
    for (const char* way : {"/assets/none", "/../secret", "/%2e%2e/secret", "/assets/../../secret", "/..%2fsecret",
                            "/assets/%2e%2e/%2e%2e/players.db", "//../secret"})
        EXPECT_EQ(get(path + way).status, 404) << way;

    const auto ranges = [&](const std::string& wanted) {
        const auto answer = client().Get(path + "/assets/mobileData.bin", {{"Range", "bytes=" + wanted}});
        return answer ? answer->body : "";
    };
    // Ranges count from zero and include their last byte: bytes 4 to 7 of "the game's data" are
    // "game".
    EXPECT_EQ(ranges("4-7"), "game");
    EXPECT_EQ(ranges("0-3,0-3,0-3"), "the game's data") << "a request for several ranges must get the file once";

    const std::filesystem::path file = folder.path() + "/content/assets/mobileData.bin";
    // Changing the file's time by five seconds must raise the revision by five, without a restart
    // of the server. The revision tells the game that there is a new file.
    std::filesystem::last_write_time(file, std::filesystem::last_write_time(file) + std::chrono::seconds(5));
    EXPECT_EQ(startGame("unidentified")["revisions"]["dataRev"].integer(), old["revisions"]["dataRev"].integer() + 5);
}

TEST_F(GameServerTest, the_game_downloads_the_tables_that_the_server_uses)
{
    const Value own = *Json::read(R"({"CONFIG": {"RATE_PANEL_BONUS": 100}, "BACKGROUNDS": [10, 20]})");
    // The tables are stored as the game reads them: AMF3, compressed with zlib.
    write("content/assets/mobileData.bin", Zlib::compress(Amf3::write(own)));
    const Value changes = *Json::read(R"({"CONFIG": {"RATE_PANEL_BONUS": 7}})");
    // A second server uses the same content folder, but with changes to the tables.
    const GameServer changed({.contentFolder = folder.path() + "/content", .tableChanges = changes});
    constexpr size_t EARLIER_PICTURES = 60; // behind the boards
    // The file has two backgrounds, and v15.1 gets exactly those. For v15.0 the list must have 60
    // entries.
    for (const auto& [version, pictures] : {std::pair("v15.1", size_t{2}), {"v15.0", EARLIER_PICTURES}}) {
        const std::string files = std::string("/files/") + version + "/assets/";
        const auto answer = connectTo(changed.port()).Get(files + "mobileData.bin?rev=7");
        ASSERT_TRUE(answer);
        const Value game = *Amf3::read(*Zlib::decompress(answer->body));
        // The changed value has to reach both versions in place of the 100 from the file.
        EXPECT_EQ(game["CONFIG"]["RATE_PANEL_BONUS"].integer(), 7);
        EXPECT_EQ(game["BACKGROUNDS"].items().size(), pictures) << version;
        // The other file must have the same text for both versions.
        EXPECT_EQ(connectTo(changed.port()).Get(files + "serverData.json")->body, tables) << version;
    }
}

TEST_F(GameServerTest, reports_are_stored)
{
    post("/api/log", {}, {{"log", "a fault"}});
    // The two addresses name their text differently: "log" above and "data" here. Both end up in
    // one list, in the order of arrival.
    post("/statistics/postStat/token", {}, {{"userId", "mara"}, {"data", "[1]"}});
    start();
    EXPECT_EQ(server->receivedReports(), (std::vector<std::string>{"a fault", "[1]"}));
}

/// Reports can be sent without an account.
TEST_F(GameServerTest, old_reports_are_deleted_when_they_take_too_much_space)
{
    // Eight reports of this size need more than 31 million bytes, and only five fit into the
    // limit.
    constexpr int REPORT_SIZE = 3'900'000, MAX_TOTAL_SIZE = 20'000'000;
    // The number at the start of each text shows later which reports are left.
    for (int i = 0; i < 8; ++i)
        EXPECT_EQ(post("/api/log", {}, {{"log", std::to_string(i) + std::string(REPORT_SIZE, 'x')}}).status, 200);
    const auto reports = server->receivedReports();
    EXPECT_LE(reports.size() * REPORT_SIZE, static_cast<size_t>(MAX_TOTAL_SIZE));
    ASSERT_FALSE(reports.empty());
    // Space must be made by deleting the oldest reports, so the last one sent has to be there.
    EXPECT_TRUE(reports.back().starts_with("7x"));
}

TEST_F(GameServerTest, missing_fields_of_old_accounts_are_added)
{
    // The server must have let go of the database before the test writes to it.
    server.reset();
    // This record has only an id and coins, with no lists of helpers or items and no lives.
    Database(folder.path() + "/players.db")
        .run("INSERT INTO players (user, record) VALUES ('GUEST1', '{\"userData\": {\"userId\": \"GUEST1\", \"coins\": "
             "7}}')");
    // The test has no secret for this account yet, and the report below must be accepted all the
    // same.
    Database(folder.path() + "/players.db").run("INSERT INTO open_accounts (user) VALUES ('GUEST1')");
    start();
    reportCall("GUEST1", "addHelper", R"({"helper": "bomb"})");
    const Value answer = startGame("GUEST1");
    // Filling the gaps must not reset existing values: the 7 coins stay and do not become the
    // usual 500.
    EXPECT_EQ(answer["userData"]["coins"].integer(), 7);
    EXPECT_EQ(answer["helpers"].size(), 1u);
    // The missing lives start with four full slots.
    EXPECT_EQ(answer["lives"]["lives"].integer(), 4);
}

/// The weeks are counted as in tools/content/tables/calendar.mjs.
TEST_F(GameServerTest, an_event_opens_in_its_week)
{
    constexpr int64_t FRIDAY = 20'840 * 86'400; // 22 January 2027
    // The event opens on the Friday of the first week in every three and can be joined for 86,400
    // seconds, which is one day.
    write("content/assets/serverData.json", R"({"SERVER_LIVE_OPS": [{"category": "festival", "joinable": 86400,
        "opens": [{"weekday": 5, "week": 1, "of": 3}], "levels": [{"id": 1}]}]})");
    // The restart makes the server read the calendar that was just written.
    start();
    for (const int week : {0, 1, 2, 3}) {
        now = FRIDAY + week * 7 * 86'400;
        // Weeks 0 and 3 are both the first of their three weeks, so the event is offered then and
        // not in weeks 1 and 2.
        EXPECT_EQ(startGame("unidentified")["userData"]["liveOps"].size(), week % 3 == 0 ? 1u : 0u) << week;
    }
}

/// Uses the real calendar of the built content.
TEST_F(GameServerTest, two_events_of_different_kinds_open_each_week)
{
    // The content has to be built before this test can run.
    const Value shipped = readJson("build/content/assets/serverData.json");
    ASSERT_TRUE(shipped["SERVER_LIVE_OPS"].isList());
    write("content/assets/serverData.json", Json::write(shipped));
    start();
    // Day 0 of Unix time was a Thursday, and 20,002 = 2857 * 7 + 3, so this day is a Sunday.
    constexpr int64_t DAY = 86'400, WEEK = 7 * DAY, SUNDAY = 20'002 * DAY;
    for (int week = 0; week < 14; ++week) {
        std::set<std::string> kinds;
        int events = 0;
        for (int day = 0; day < 7; ++day) {
            // The clock is set to the start of each day in UTC, so an event that opens at another
            // hour would not be counted.
            now = SUNDAY + week * WEEK + day * DAY;
            const Value offered = startGame("unidentified")["userData"]["liveOps"];
            // An event may be offered for several days. Comparing its start with the clock counts
            // it only on the day when it opens. Events of the category "merchant" are left out of
            // the two.
            for (const Value& event : offered.items())
                if (event["event_start"].integer() == now && event["category"] != "merchant") {
                    kinds.insert(event["category"].text());
                    ++events;
                }
        }
        EXPECT_EQ(events, 2) << "week " << week;
        // Two events of the same category would leave only one entry in the set.
        EXPECT_EQ(kinds.size(), 2u) << "week " << week;
    }
}

} // namespace
