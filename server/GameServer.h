#pragma once

#include "codec/Value.h"

#include <functional>
#include <memory>
#include <stdexcept>
#include <string>
#include <vector>

/// A small game server for developers and tests. The game sends it form posts with JSON in the field `data`, and the
/// player's id in a header. Invalid requests get an error and change nothing. All players, their progress and their
/// reports are stored in one SQLite file.
class GameServer {
public:
    struct Options {
        std::string databaseFile = ":memory:";
        int port = 0; // 0 uses any free port
        /// If set, requests without a valid signature are refused.
        std::string signingKey = {};
        /// The folder of the built content, from which the game downloads its game data and pictures.
        std::string contentFolder = {};
        /// Changes to the tables of the game data, for this server only.
        Value tableChanges = {};
        /// The name of a live event that is always open: "training", "festival2".
        std::string event = {};
        /// A file with members of the social network, such as friends.json. All players who sign in have them as
        /// friends.
        std::string friends = {};
        /// Returns the seconds since 1970. Uses the machine's clock if not set.
        std::function<int64_t()> now = {};
        /// Returns the id of the player to whom a login token belongs, or "" if it is not valid. Accepts the tokens of
        /// the simulated social network if not set.
        std::function<std::string(const std::string& token)> userOfToken = {};
        /// Receives messages for developers, such as "unknown call". They are written to the error stream if not set.
        std::function<void(const std::string&)> reportProblem = {};
    };
    struct PortInUse : std::runtime_error {
        using std::runtime_error::runtime_error;
    };

    explicit GameServer(const Options& options);
    ~GameServer();

    int port() const;
    /// The address that the game uses for its server calls.
    std::string address() const { return "http://127.0.0.1:" + std::to_string(port()) + "/api"; }
    std::string statisticsAddress() const { return "http://127.0.0.1:" + std::to_string(port()) + "/statistics"; }

    /// Adds or replaces values in all following responses to a starting game: {"revisions": {"dataRev": 7}}.
    void changeGameStartResponses(const Value& changes);
    /// Publishes new game data with these changes to its tables.
    void releaseGameData(const Value& tables);

    /// Creates an account that needs no secret until the game has received one.
    void createPlayer(const std::string& user);
    /// Deletes a player's account, as support does when a player asks for it.
    void deletePlayer(const std::string& user);

    struct Call {
        std::string user;
        std::string endpoint;
        std::string params; // JSON
    };
    /// The latest server calls from all players, oldest first.
    std::vector<Call> receivedCalls() const;
    /// All statistics and error reports, as the game has sent them.
    std::vector<std::string> receivedReports() const;
    /// Bytes received and sent since the server has started.
    int64_t trafficBytes() const;
    /// A player's record, or none if the player does not exist.
    Value playerRecord(const std::string& user) const;

private:
    struct Implementation;
    std::unique_ptr<Implementation> _implementation;
};
