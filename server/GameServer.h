#pragma once

#include "codec/Value.h"

#include <memory>
#include <string>
#include <vector>

/// A small game server on this machine, for developers and tests. It speaks what the game speaks: form posts with JSON
/// in the field `data`, the player named in a header. It trusts nobody: a bad request gets an error and changes
/// nothing.
class GameServer {
public:
    struct Options {
        std::string database = ":memory:";
        int port = 0; // 0 takes a free one
        /// With a key, requests without the right signature are turned away.
        std::string signingKey = {};
    };

    explicit GameServer(const Options& options);
    ~GameServer();

    int port() const;
    /// What the game calls its API path.
    std::string address() const { return "http://127.0.0.1:" + std::to_string(port()) + "/api"; }

    struct Call {
        std::string user;
        std::string endpoint;
        std::string params; // JSON
    };
    /// All calls that were ever reported, in the order in which they were made.
    std::vector<Call> calls() const;

private:
    struct Implementation;
    std::unique_ptr<Implementation> _implementation;
};
