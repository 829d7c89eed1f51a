#pragma once

#include "GameServer.h"
#include "TestFolder.h"
#include "codec/Json.h"

#include <fstream>
#include <gtest/gtest.h>
#include <httplib.h>

constexpr int64_t NOON = 1'800'000'000;
inline const std::string MEMBER = "100200300", TOKEN = R"({"token": "stand-in"})"; // of the social network

/// A server with a little content and a clock that stands still, and whoever talks to it over HTTP.
struct ServerTest : testing::Test {
    TestFolder folder;
    int64_t now = NOON;
    std::unique_ptr<GameServer> server;
    /// Of the game that the server serves.
    std::string tables = R"({"CONFIG": {"STARS_PRIZE": [10, 20, 30], "RATE_PANEL_BONUS": 100, "FREE_LIFE_TIME": 600}})";

    void SetUp() override
    {
        std::filesystem::create_directories(folder.path() + "/content/assets");
        write("content/assets/mobileData.json", tables);
        write("content/assets/mobileData.bin", "the game's data");
        write("secret", "of this machine");
        start();
    }
    void write(const std::string& name, const std::string& text) const
    {
        std::ofstream(folder.path() + "/" + name, std::ios::binary) << text;
    }
    void start(const std::string& key = "")
    {
        server.reset();
        server = std::make_unique<GameServer>(GameServer::Options{.database = folder.path() + "/players.db",
                                                                  .signingKey = key,
                                                                  .content = folder.path() + "/content",
                                                                  .now = [this] { return now; }});
    }

    struct Answer {
        int status = 0; // 0 for none at all
        std::string body;
        Value value() const { return Json::read(body).value_or(Value()); }
    };
    Answer post(const std::string& path, const httplib::Headers& headers, const httplib::Params& form) const
    {
        const auto answer = httplib::Client("127.0.0.1", server->port()).Post(path, headers, form);
        return answer ? Answer{answer->status, answer->body} : Answer{};
    }
    Answer ask(const std::string& endpoint, const std::string& user, const std::string& data) const
    {
        return post("/api/" + endpoint, {{"USERID", user}}, {{"data", data}});
    }
    Answer get(const std::string& path) const
    {
        const auto answer = httplib::Client("127.0.0.1", server->port()).Get(path);
        return answer ? Answer{answer->status, answer->body} : Answer{};
    }
    Value startGame(const std::string& user, const std::string& data = "{}") const
    {
        return ask("single/initGame", user, data).value();
    }
    std::string newGuest() const { return startGame("unidentified")["userData"]["userId"].text(); }
    Answer report(const std::string& user, const std::string& endpoint, const std::string& params) const
    {
        return ask("processCalls", user, R"([{"endpoint": ")" + endpoint + R"(", "params": )" + params + "}]");
    }
    std::string stored(const std::string& user) const { return Json::write(server->player(user)); }
};
