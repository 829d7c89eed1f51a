#pragma once

#include "codec/Value.h"

#include <functional>
#include <memory>
#include <stdexcept>
#include <string>
#include <vector>

/// A small game server on this machine, for developers and tests. It speaks what the game speaks: form posts with JSON
/// in the field `data`, the player named in a header. It trusts nobody: a bad request gets an error and changes
/// nothing. Players, their progress and all reports stand in one SQLite file.
class GameServer {
public:
    struct Options {
        std::string database = ":memory:";
        int port = 0; // 0 takes a free one
        /// With a key, requests without the right signature are turned away.
        std::string signingKey = {};
        /// The built content: the game data and pictures that the game downloads. None are offered without it.
        std::string content = {};
        /// Laid over the game's tables there, for this server alone.
        Value tables = {};
        /// A live event that is open all the time, by its name: "training", "festival2".
        std::string event = {};
        /// A file of people whom players know from the social network, such as friends.json.
        std::string friends = {};
        /// Seconds since 1970; the machine's clock unless told otherwise.
        std::function<int64_t()> now = {};
        /// Asks the social network whose login this is: "" for nobody's. The stand-in's logins are known.
        std::function<std::string(const std::string& token)> memberOf = {};
        /// Hears what a developer should know, such as a call that nothing here answers. The error stream if not told.
        std::function<void(const std::string&)> complain = {};
    };
    struct PortTaken : std::runtime_error {
        using std::runtime_error::runtime_error;
    };

    explicit GameServer(const Options& options);
    ~GameServer();

    int port() const;
    /// What the game calls its API path.
    std::string address() const { return "http://127.0.0.1:" + std::to_string(port()) + "/api"; }
    std::string statisticsAddress() const { return "http://127.0.0.1:" + std::to_string(port()) + "/statistics"; }

    /// What the answers to a starting game say from now on besides, or instead: {"revisions": {"dataRev": 7}}.
    void announce(const Value& changes);
    /// New game data comes out: these tables, laid over those that there were.
    void release(const Value& tables);

    /// An account without a login, which needs no secret until it has been given one.
    void makePlayer(const std::string& user);
    /// The player has asked for it.
    void deletePlayer(const std::string& user);

    struct Call {
        std::string user;
        std::string endpoint;
        std::string params; // JSON
    };
    /// The last calls that were reported, in the order in which they were made.
    std::vector<Call> calls() const;
    /// All reports of the statistics and of errors, as they came.
    std::vector<std::string> reports() const;
    /// Bytes that have come and gone.
    int64_t traffic() const;
    /// A player's record; none when there is no such player.
    Value player(const std::string& user) const;

private:
    struct Implementation;
    std::unique_ptr<Implementation> _implementation;
};
