/*
 * Runs a real GameServer on this machine with its files in a test folder, and talks to it over
 * HTTP. The fixture writes the game data and then starts the server, which reads its time from a
 * field that tests change by hand. Calls for a player go through one helper that adds the id and
 * secret and keeps a new secret from the response, so a test can send them one after another. A
 * test can also restart the server over the same database, or read a player's record from it
 * directly.
 */
#pragma once

#include "GameServer.h"
#include "TestFolder.h"
#include "codec/Json.h"

#include <fstream>
#include <gtest/gtest.h>
#include <httplib.h>

constexpr int64_t START_TIME = 1'800'000'000;
// the player who signs in at the simulated social network by default, and the login
inline const std::string MEMBER_ID = "100200300", MEMBER_LOGIN = R"({"token": "stand-in"})";

/// Tables of the game data with just enough content for the tests.
inline constexpr const char* SMALL_TABLES = R"({
    "CONFIG": {"STARS_PRIZE": [10, 20, 30], "RATE_PANEL_BONUS": 100, "FREE_LIFE_TIME": 600, "MERGE_GUEST_BONUS": 200,
               "ACTIVE_TIME_DURATION": 900, "ACTIVE_TIME_AWARD": 10, "SPECIAL_SALE_COOLDOWN": 3600,
               "SEND_LIFE_COOLDOWN": 24, "SUBSCRIPTION_GIFT_COOLDOWN": 72000},
    "HELPERS": [["life", "preLevel", 0, "coins", true, 1, {"coolDown": 600}]],
    "EXPERIENCE_LEVELS": [[], [100, 0, 0], [200, 3, 50], [300, 4, 60]],
    "LOCKS": [[1, 21]],
    "ZONE_TREASURE_DATA": [{"zoneRange": [1, 9], "zoneTreasures": [{"level": 1, "keys": 3}, {"level": 2, "keys": 5}]}],
    "SERVER_NEW_PLAYER": {"coins": 500, "cash": 5, "lives": 4, "lifeSlots": 4},
    "SERVER_ADS_PROFILE": {"placements": [{"name": "adCoins", "awards": [{"name": "coins", "amount": 30}], "duration": 600}]},
    "SERVER_BUY_LIVES_PACKAGES": [{"id": "3000", "price": "200", "award": {"lives": "refil"}},
                                  {"id": "5002", "price": "300", "award": {"lives": "hour", "interval": 1}}],
    "SERVER_PRODUCTS": {
        "coinsPanel": {"packages": [{"id": "1001", "platformId": "sku1001", "award": {"coins": 400}},
                                    {"id": "1002", "platformId": "sku1002", "award": {"lives": "slot", "interval": 1}}]},
        "subscription": {"packages": [{"id": "4001", "platformId": "sku4001", "award": {"coins": 50, "subscription": 604800}}]},
        "progressivePanel": {"packages": [{"id": "9001", "platformId": "sku9001", "award": {"coins": 1, "helpers": [{"helper": "bomb", "amount": 3}]}}]}},
    "SERVER_PROGRESSIVE_SALE": {"statusFlag": true, "saleId": "9001", "defaultClientCooldown": 86400, "pause": 1209600},
    "SERVER_DAILY_BONUS": {"config": {"spinCost": 40, "spinCostCurrency": "coins"}, "cooldown": 72000,
                           "paytable": [{"id": 3, "award": {"helper": "lamp"}, "weight": 1}]},
    "SERVER_LIVE_OPS": [{"category": "festival", "type": "regular", "opens": [{"weekday": 0, "week": 1, "of": 1}],
                         "joinable": 604800, "duration": 1000, "tier": 1, "lives": [5, 5, 0, 0],
                         "levels": [{"id": 1}, {"id": 2, "rewards": [{"type": "currency", "name": "coins", "amount": 40},
                                                                    {"type": "helper", "name": "undo", "amount": 2},
                                                                    {"type": "helper", "name": "liveops_life", "amount": 3}]}]},
                        {"category": "journey", "type": "training", "opens": [{"weekday": 0, "week": 1, "of": 1}],
                         "joinable": 604800, "duration": 1000, "tier": 1, "lives": [0, 0, 0, 0],
                         "levels": [{"id": 1}, {"id": 2, "rewards": [{"type": "currency", "amount": 40}]}, {"id": 3}, {"id": 4}]}]
})";

/// Starts a server with little content and a held clock, and sends requests to it.
struct ServerTest : testing::Test {
    // Members are destroyed in reverse order, so the server goes before the folder with its
    // database and before the clock that it reads.
    TestFolder folder;
    // The server asks for this value through a lambda, so a test moves the time by assigning to
    // it, without a restart.
    int64_t now = START_TIME;
    std::unique_ptr<GameServer> server;
    // Mutable, because the const request helpers store secrets here.
    mutable std::map<std::string, std::string> secrets; // by the player's id
    std::vector<std::string> problems;                  // messages that the server reports to developers
    /// The game data that the server uses.
    std::string tables = R"({"CONFIG": {"STARS_PRIZE": [10, 20, 30], "RATE_PANEL_BONUS": 100, "FREE_LIFE_TIME": 600}})";

    // Writes `tables` to disk, so a derived fixture that needs other tables must assign them
    // before it calls this.
    void SetUp() override
    {
        std::filesystem::create_directories(folder.path() + "/content/assets");
        write("content/assets/serverData.json", tables);
        write("content/assets/mobileData.bin", "the game's data");
        write("secret", "of this machine");
        start();
    }
    // Replaces an existing file. The temporary stream closes at the end of the statement, so the
    // text is written out when the next line runs.
    void write(const std::string& name, const std::string& text) const
    {
        std::ofstream(folder.path() + "/" + name, std::ios::binary) << text;
    }
    void start(const std::string& key = "")
    {
        // The old server must be gone first: make_unique builds the new one before the assignment
        // destroys the old, and both would use the same database file.
        server.reset();
        server = std::make_unique<GameServer>(
            GameServer::Options{.databaseFile = folder.path() + "/players.db",
                                .signingKey = key,
                                .contentFolder = folder.path() + "/content",
                                .now = [this] { return now; },
                                .reportProblem = [this](const std::string& text) { problems.push_back(text); }});
    }

    static httplib::Client connectTo(int port)
    {
        constexpr int TIMEOUT_SECONDS = 60; // seconds of real time; long, because the machine may be busy
        httplib::Client client("127.0.0.1", port);
        client.set_read_timeout(TIMEOUT_SECONDS);
        return client;
    }
    httplib::Client client() const { return connectTo(server->port()); }
    struct Response {
        int status = 0; // 0 if there was no response
        std::string body;
        // A body that is not valid JSON, such as the empty one after a failed connection, gives an
        // empty Value instead of an error.
        Value value() const { return Json::read(body).value_or(Value()); }
    };
    Response post(const std::string& path, const httplib::Headers& headers, const httplib::Params& form) const
    {
        const auto answer = client().Post(path, headers, form);
        return answer ? Response{answer->status, answer->body} : Response{};
    }
    /// Sends a request with the player's secret, and stores a new secret from the response, as the game does.
    Response call(const std::string& endpoint, const std::string& user, const std::string& data) const
    {
        const Response answer = post("/api/" + endpoint, authHeaders(user), {{"data", data}});
        // A guest asks as "unidentified" and learns the new id from the response, so the secret is
        // stored under that id if there is one. A response without a secret leaves the stored one
        // in place.
        if (const Value value = answer.value(); value["secret"])
            secrets[value.has("userData") ? value["userData"]["userId"].text() : user] = value["secret"].text();
        return answer;
    }
    // For a player without a stored secret, operator[] adds an empty one, and the header is sent
    // empty.
    httplib::Headers authHeaders(const std::string& user) const
    {
        return {{"USERID", user}, {"SECRET", secrets[user]}};
    }
    Response get(const std::string& path) const
    {
        const auto answer = client().Get(path);
        return answer ? Response{answer->status, answer->body} : Response{};
    }
    Value startGame(const std::string& user, const std::string& data = "{}") const
    {
        return call("single/initGame", user, data).value();
    }
    // The headers carry the member's secret, and the data carries the guest's.
    Response mergeGuest(const std::string& user, const std::string& guest, const std::string& token = "stand-in") const
    {
        const Value request = Value::record({{"guestId", guest}, {"token", token}, {"guestSecret", secrets[guest]}});
        return call("single/mergeGuestToFb", user, Json::write(request));
    }
    // call() has already stored the secret under the new id, so the result can be used in further
    // calls at once.
    std::string createGuest() const { return startGame("unidentified")["userData"]["userId"].text(); }
    // `params` is pasted in as raw JSON: "{}" gives [{"endpoint": "x", "params": {}}] for the
    // endpoint x. Neither argument is escaped.
    Response reportCall(const std::string& user, const std::string& endpoint, const std::string& params) const
    {
        return call("processCalls", user, R"([{"endpoint": ")" + endpoint + R"(", "params": )" + params + "}]");
    }
    std::string storedRecordText(const std::string& user) const { return Json::write(server->playerRecord(user)); }
};
