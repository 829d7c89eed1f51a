#pragma once

#include "Database.h"
#include "Secrets.h"
#include "Theme.h"

#include <functional>
#include <string>
#include <vector>

/// All players and what they have reported, in one SQLite file. Each request is carried out whole or not at all, and
/// changes nobody but the player who makes it, who may send gifts to friends.
class Accounts final : public Players {
public:
    struct Options {
        std::string file;
        Value data;   // the game's own tables
        Value people; // of the social network, besides those who have played here
        std::function<int64_t()> now;
        /// Whose login at the social network this is; "" for nobody's.
        std::function<std::string(const std::string& token)> memberOf;
        /// A call came that no theme knows.
        std::function<void(const std::string& endpoint)> onStranger;
    };
    explicit Accounts(Options options);

    struct Request {
        std::string user;
        std::string messageId;
        Value data;
        std::string secret = {};
    };
    /// What is thrown instead of an answer: the status that the game hears. It never asks again after BAD, and keeps
    /// what is TOO_LARGE until it is taken.
    struct Refusal {
        static constexpr int BAD = 400, NOT_ALLOWED = 403, UNKNOWN_PLAYER = 404, UNKNOWN_CALL = 404, TOO_LARGE = 413,
                             TOO_MANY = 429;
        int status;
    };
    static constexpr const char* NOBODY = "unidentified"; // a player without an account

    /// The record of the player who starts the game. Whoever has no account gets one. With the answer to a new player
    /// and to a login comes a secret, without which no other call is heard.
    Value initGame(const Request& request);
    /// Moves a guest's progress into the account that asks for it.
    Value mergeGuest(const Request& request);
    /// Takes a batch of reports, each batch once.
    Value processCalls(const Request& request);
    Value answer(const Request& request, Theme::Answer question);
    void remove(const std::string& user);

    Value find(const std::string& user) override;
    Value seen(const std::string& user) override;
    bool store(const std::string& user, const Value& record) override;
    std::vector<std::string> members(const std::string& besides) override;
    bool claimOrder(const std::string& order, const std::string& user) override;
    Value findSold(const std::string& package, const std::string& product) override;
    Value make(const std::string& user) override;

    Database& database() { return _database; }
    Secrets& secrets() { return _secrets; }
    World world() const
    {
        const int64_t now = _options.now();
        return {_options.data, now, _options.people, now, now};
    }

private:
    const Options _options;
    Database _database;
    Secrets _secrets{_database};

    Value startOf(const Value& guest) const;
    World worldOf(const Value& report) const;
    void update();
    void rememberPackages();
    Value readPackage(const std::string& id);
    Value promisedBy(const Value& package) const;
    void keep(const std::string& user, const Value& record);
    Value open(const Request& request);
    bool isOwn(const std::string& user, const Value& params) const;
    bool wasDeleted(const std::string& user);
    void copyBatches(const std::string& guest, const std::string& user);
    Value goOn(const std::string& guest, const std::string& newGuest);
    void takeOver(const std::string& guest, const std::string& user);
    bool hasBroughtBonus(std::string guest, const std::string& user);
};
