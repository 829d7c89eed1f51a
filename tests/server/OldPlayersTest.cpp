/*
 * Starts the server on copies of the sample databases and compares what each recorded player's
 * game receives with the response in the JSON file beside the database. A disabled test makes such
 * a sample: it lets several players make many kinds of calls, records their start responses and
 * copies the database. Both tests take the responses through the same helper, so they are directly
 * comparable. The clock, the secrets of the players and the database file have to be in place
 * before the server starts.
 */
#include "Database.h"
#include "server/ServerTest.h"

namespace {

/// Databases from earlier versions of the server, with players in many different states. The JSON file beside each
/// contains the last responses that those players' games have received.
constexpr const char* SAMPLES_FOLDER = "tests/server/players";

/// The members of the response to a starting game that depend on the player.
constexpr const char* PLAYER_MEMBERS[] = {"userData", "lives",        "helpers",    "items",
                                          "profile",  "tutorials",    "endGame",    "orders",
                                          "isBuyer",  "subscription", "dailyBonus", "sequential_daily_bonus",
                                          "fbData"};

/// Expects that everything from `before` is still in `now`, which may contain more.
void expectKept(const Value& before, const Value& now, const std::string& path)
{
    // Records are compared by key and may gain members; lists are compared by index, so a new
    // element may only follow the old ones. Other values are compared as JSON text: a 1 that turns
    // into "1" is a difference. An empty record or list in `before` demands nothing.
    if (before.isRecord())
        for (const auto [key, value] : before.members())
            expectKept(value, now[key], path + "." + std::string(key));
    else if (before.isList())
        for (size_t i = 0; i < before.size(); ++i)
            expectKept(before[i], now[i], path + "." + std::to_string(i));
    else
        EXPECT_EQ(Json::write(now), Json::write(before)) << path;
}

/// Earlier servers sent the stars of friends, but no game has ever used them.
void removeFriendsStars(const Value& players)
{
    // A `Value` is a handle to shared data, so removing a member through these constants changes
    // `players` itself.
    for (const auto [user, record] : players.members()) {
        const Value friends = record["fbData"]["appFriends"];
        for (const Value& one : friends.items())
            one.remove("levelStars");
    }
}

struct OldPlayersTest : ServerTest {
    void SetUp() override
    {
        tables = SMALL_TABLES;
        ServerTest::SetUp();
    }
    Value startRecord(const std::string& user, const std::string& login) const
    {
        const Value answer = startGame(user, login), told = Value::record();
        for (const char* name : PLAYER_MEMBERS)
            told.set(name, answer[name]);
        return told;
    }
    void reportCalls(const std::string& user, std::initializer_list<std::pair<const char*, std::string>> calls) const
    {
        for (const auto& [endpoint, params] : calls)
            EXPECT_EQ(reportCall(user, endpoint, params).status, 200) << endpoint;
    }
    // Returns the beginning of a JSON object without its closing brace, such as {"eventId": 12, so
    // that callers can append further parameters and the brace. If no event has this category, the
    // result is empty.
    std::string joinEvent(const std::string& user, const std::string& category) const
    {
        const Value events = startGame(user)["userData"]["liveOps"];
        for (const Value& event : events.items())
            if (event["category"] == category) {
                const std::string id = R"({"eventId": )" + event["event_id"].text();
                EXPECT_TRUE(call("liveOpsStartEvent", user, id + "}").value());
                return id;
            }
        return "";
    }
    // The receipt is JSON text inside a JSON object, so it is written twice: first by itself, then
    // as a string member of the parameters.
    void buy(const std::string& user, const std::string& package, const std::string& order) const
    {
        const Value receipt = Value::record({{"orderId", order}, {"productId", "sku" + package}});
        call("verifyPayment", user,
             Json::write(
                 Value::record({{"packageId", package}, {"orderId", order}, {"receipt", Json::write(receipt)}})));
    }
    static Value read(const std::filesystem::path& path)
    {
        std::ifstream file(path);
        return Json::read(std::string(std::istreambuf_iterator<char>(file), {})).value_or(Value());
    }
    static std::string loginOf(std::string_view user)
    {
        return user == MEMBER_ID ? MEMBER_LOGIN : R"({"token": "stand-in-)" + std::string(user) + R"("})";
    }
    // The message id is the same on each use. The batch is sent once while a sample is written and
    // again when the sample is tested, as a game does if the response was lost.
    int repeatBatch(const std::string& user) const
    {
        httplib::Headers headers = authHeaders(user);
        headers.emplace("MESSAGEID", "lostlost");
        return post("/api/processCalls", headers, {{"data", R"([{"endpoint": "addCoins", "params": {"amount": 7}}])"}})
            .status;
    }
    /// Makes calls of every kind, so that the sample contains some data of each feature.
    void makeAllCalls(const std::string& user) const
    {
        // The order matters: a life is taken before the result of its level is saved, and further
        // down an event is joined and an endless set started before anything in them is reported.
        reportCalls(user, {{"setTutorialStep", R"({"tutorialStep": "level1_1"})"},
                           {"setStoryNo", R"({"storyNo": 2})"},
                           {"changeLocale", R"({"locale": "el"})"},
                           {"rateGame", R"({"platform": "iOS"})"},
                           {"single/removeLife", R"({"level": 1})"},
                           {"single/saveUserData", R"({"levelNo": 1, "score": 1500, "stars": 2, "ttf": 95})"},
                           {"single/removeLife", R"({"level": 2})"},
                           {"single/saveUserData", R"({"levelNo": 2, "score": 900, "fails": true, "fuuu": true})"},
                           {"single/removeLife", R"({"level": 30002})"},
                           {"single/saveUserData", R"({"levelNo": 30002, "score": 700, "stars": 3})"},
                           {"storePoiData", R"({"data": {"levelId": 2, "time": 90, "entries": 1}})"},
                           {"addItem", R"({"item": "key", "amount": 1, "info": "30002,"})"},
                           {"addItem", R"({"item": "item7", "amount": 2, "info": "1,2,"})"},
                           {"addItem", R"({"item": "chest", "amount": 1, "info": "3_2,"})"},
                           {"addHelper", R"({"helper": "bomb", "amount": 3})"},
                           {"removeHelper", R"({"helper": "bomb"})"},
                           {"awardTrophy", R"({"trophyId": 4})"},
                           {"customData", R"({"data": {"finishedZoneTimestamp": 77, "lastOpenedChestTimestamp": 78}})"},
                           {"setPlacement", R"({"name": "adCoins"})"},
                           {"enableSpecialSale", R"({"saleId": 8001})"}});
        // The player's id is part of the order, because two guests make these calls and an order
        // belongs to one player.
        buy(user, "1001", "stand-in-coins-" + user);
        buy(user, "4001", "stand-in-gifts-" + user);
        call("single/buyLives", user, R"({"package_id": "5002", "order": "a"})");
        call("single/sequentialDailyBonus", user, R"({"paid": false, "awards": {"coins": 15}})");
        call("showProgressiveSale", user, R"({"saleId": "9001"})");
        const std::string event = joinEvent(user, "festival");
        reportCalls(user,
                    {{"LiveOpsStartLevel", event + R"(, "eventStep": 1})"},
                     {"LiveOpsSaveData", event + R"(, "eventStep": 1, "success": true})"},
                     {"LiveOpsStartLevel", event + R"(, "eventStep": 2})"},
                     {"single/startEndGame", R"({"seed": 1234561, "level_count": 2})"},
                     {"single/failEndGame", R"({"end_game_level": 1, "is_close": true})"},
                     {"single/completeEndGame", R"({"end_game_level": 1, "awards_data": {"coins": 30, "lives": 900}})"},
                     {"single/setEndGameExpire", R"({"levels_remaining": 2})"}});
    }
};

TEST_F(OldPlayersTest, players_of_earlier_versions_keep_their_progress)
{
    for (const auto& file : std::filesystem::directory_iterator(SAMPLES_FOLDER)) {
        if (file.path().extension() != ".db")
            continue;
        SCOPED_TRACE(file.path());
        // The server must let go of its database before the file is replaced. Overwriting is
        // needed because the file of the previous sample is still in the folder.
        server.reset();
        std::filesystem::copy_file(file, folder.path() + "/players.db",
                                   std::filesystem::copy_options::overwrite_existing);
        const Value told = read(std::filesystem::path(file.path()).replace_extension(".json"));
        removeFriendsStars(told["players"]);
        // Remaining times in the responses depend on the clock, so it is set back to the moment of
        // the sample. The secrets belong to the players in it and replace those of the previous
        // sample.
        now = told["now"].integer();
        secrets.clear();
        for (const auto [user, secret] : told["secrets"].members())
            secrets.emplace(user, secret.text());
        start();
        for (const GameServer::Call& call : server->receivedCalls())
            EXPECT_EQ(call.params.find("token"), std::string::npos) << "login tokens must not be stored";
        std::string guest;
        for (const auto [user, before] : told["players"].members()) {
            // Accounts start with their login, because without it the response contains no friends
            // to compare.
            const bool isGuest = user.starts_with("GUEST");
            if (isGuest)
                guest = user;
            expectKept(before, startRecord(std::string(user), isGuest ? "{}" : loginOf(user)), std::string(user));
        }
        const auto coins = [&] { return server->playerRecord(guest)["userData"]["coins"].integer(); };
        const int64_t had = coins();
        EXPECT_GT(had, 0);
        // The sample already contains this batch of 7 coins, so it must be accepted but leave the
        // coins as they are.
        EXPECT_EQ(repeatBatch(guest), 200);
        EXPECT_EQ(coins(), had) << "a repeated batch must not count again";
        EXPECT_TRUE(mergeGuest(MEMBER_ID, told["merged"].text()).value())
            << "the game repeats the merge, because its response was lost";
        expectKept(told["players"][MEMBER_ID], startRecord(MEMBER_ID, MEMBER_LOGIN), "merged again");
    }
}

/// A sample of the current version is needed to test the next change of the database.
TEST_F(OldPlayersTest, the_current_database_version_has_a_sample)
{
    // The started server has a database of the current version, whose number is the sample's file
    // name: version 12 needs 12.db.
    start();
    const std::string form = Database(folder.path() + "/players.db").run("PRAGMA user_version")[0][0];
    EXPECT_TRUE(std::filesystem::exists(SAMPLES_FOLDER + ("/" + form) + ".db")) << "run the disabled test write_sample";
}

/// Writes new.db and new.json. Rename both to the number of the database version.
TEST_F(OldPlayersTest, DISABLED_write_sample)
{
    const std::string guest = createGuest(), merged = createGuest();
    makeAllCalls(guest);
    makeAllCalls(merged);
    startGame(MEMBER_ID, MEMBER_LOGIN);
    reportCalls(MEMBER_ID, {{"addItem", R"({"item": "key", "amount": 1, "info": "30005,"})"}});
    EXPECT_TRUE(mergeGuest(MEMBER_ID, merged).value());
    server->createPlayer("kim");
    startGame("kim", loginOf("kim"));
    // The first pair names its type, from which the type of the list is deduced. `dst_users` and
    // `payload` are JSON texts within JSON, hence the escaped quotes.
    for (const auto& [from, to] : {std::pair{MEMBER_ID, std::string("kim")}, {"kim", MEMBER_ID}})
        reportCalls(from, {{"sendGift", R"({"src_user_id": ")" + from + R"(", "dst_users": "[\")" + to +
                                            R"(\"]", "payload": "{\"gift\": \"life\", \"qty\": 1}"})"}});
    reportCalls(MEMBER_ID, {{"single/sendLives", R"({"sendFriends": ["kim"], "token": "stand-in"})"}});
    EXPECT_EQ(repeatBatch(guest), 200);
    // After this pause, running cooldowns are recorded partly elapsed, not at their full length.
    now += 500;

    const Value players =
        Value::record({{guest, startRecord(guest, "{}")}, {MEMBER_ID, startRecord(MEMBER_ID, MEMBER_LOGIN)}});
    players.set("kim", startRecord("kim", loginOf("kim")));
    const Value told = Value::record({{"now", now}, {"merged", merged}, {"players", players}});
    told.set("secrets", Value::record());
    for (const auto& [user, secret] : secrets)
        told["secrets"].set(user, secret);
    // The responses are recorded while the server runs, and the file is copied after it has ended.
    // `copy_file` throws if new.db exists, so no older sample is overwritten.
    server.reset();
    std::filesystem::copy_file(folder.path() + "/players.db", std::string(SAMPLES_FOLDER) + "/new.db");
    std::ofstream(std::string(SAMPLES_FOLDER) + "/new.json") << Json::write(told) << '\n';
}

} // namespace
