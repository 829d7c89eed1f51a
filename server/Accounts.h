#pragma once

#include "Database.h"
#include "Secrets.h"
#include "Theme.h"

#include <functional>
#include <string>
#include <vector>

/// Stores all players and their server calls in one SQLite file. Each request is a transaction. It changes only the
/// player who sends it, except that gifts are added to the records of friends.
class Accounts final : public Players {
public:
    struct Options {
        std::string file;
        Value data;   // the game data, see `CallContext::tables`
        Value people; // members of the social network by their ids, besides players of this server
        std::function<int64_t()> now;
        /// Returns the id of the player to whom a login token belongs, or "" if the token is not valid.
        std::function<std::string(const std::string& token)> memberOf;
        /// Called for each server call that no feature handles.
        std::function<void(const std::string& endpoint)> onStranger;
    };
    explicit Accounts(Options options);

    struct Request {
        std::string user;
        std::string messageId;
        Value data;
        std::string secret = {};
    };
    /// Thrown to answer a request with an HTTP status. The game never repeats a request after `BAD`. It keeps a request
    /// that is `TOO_LARGE`, and sends it again later.
    struct Refusal {
        static constexpr int BAD = 400, NOT_ALLOWED = 403, UNKNOWN_PLAYER = 404, UNKNOWN_CALL = 404, TOO_LARGE = 413,
                             TOO_MANY = 429;
        int status;
    };
    static constexpr const char* NOBODY = "unidentified"; // the id that the game sends before it has an account

    /// Returns the record for a starting game. Creates an account for a new player. If the request contains no valid
    /// secret, the response contains a new one. All other calls need a secret.
    Value initGame(const Request& request);
    /// Moves a guest's progress into the account that sends the request.
    Value mergeGuest(const Request& request);
    /// Handles a batch of queued calls. A batch that is sent again is not handled twice.
    Value processCalls(const Request& request);
    Value handleDirectCall(const Request& request, Theme::Answer question);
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
