#pragma once

#include "Database.h"
#include "Feature.h"
#include "Secrets.h"

#include <functional>
#include <string>
#include <vector>

/// Stores all players and their server calls in one SQLite file. Each request is a transaction. A request changes only
/// the record of the player who sends it, except that gifts are added to the records of friends.
class Accounts final : public Players {
public:
    struct Options {
        std::string databaseFile;
        Value tables;               // the game data, see `CallContext::tables`
        Value socialNetworkMembers; // members of the social network by their ids, besides players of this server
        std::function<int64_t()> now;
        /// Returns the id of the player to whom a login token belongs, or "" if the token is not valid.
        std::function<std::string(const std::string& token)> userOfToken;
        /// Called for each server call that no feature handles.
        std::function<void(const std::string& endpoint)> onUnknownCall;
    };
    explicit Accounts(Options options);

    struct Request {
        std::string user;
        std::string messageId;
        Value data;
        std::string secret = {};
    };
    /// Thrown to answer a request with an HTTP status. The game never repeats a request after `BAD_REQUEST`. It keeps a
    /// request that is `TOO_LARGE`, and sends it again later.
    struct RequestError {
        static constexpr int BAD_REQUEST = 400, NOT_ALLOWED = 403, UNKNOWN_PLAYER = 404, UNKNOWN_CALL = 404,
                             TOO_LARGE = 413, TOO_MANY = 429;
        int status;
    };
    static constexpr const char* NO_ACCOUNT_ID = "unidentified"; // the id that the game sends before it has an account

    /// Returns the record for a starting game. Creates an account for a new player. If the request contains no valid
    /// secret, the response contains a new one. All other calls need a secret.
    Value initGame(const Request& request);
    /// Moves a guest's progress into the account that sends the request.
    Value mergeGuest(const Request& request);
    /// Handles a batch of queued calls. A batch that is sent again is not handled twice.
    Value processCalls(const Request& request);
    Value handleDirectCall(const Request& request, Feature::Handler question);
    void remove(const std::string& user);

    Value find(const std::string& user) override;
    Value dataVisibleToFriends(const std::string& user) override;
    bool store(const std::string& user, const Value& record) override;
    std::vector<std::string> socialNetworkMemberIds(const std::string& besides) override;
    bool claimOrder(const std::string& order, const std::string& user) override;
    Value findSoldPackage(const std::string& package, const std::string& product) override;
    Value create(const std::string& user) override;

    Database& database() { return _database; }
    Secrets& secrets() { return _secrets; }
    CallContext currentCallContext() const
    {
        const int64_t now = _options.now();
        return {_options.tables, now, _options.socialNetworkMembers, now, now};
    }

private:
    const Options _options;
    Database _database;
    Secrets _secrets{_database};

    Value initialRecord(const Value& guest) const;
    CallContext callContextOf(const Value& report) const;
    void updateDatabaseSchema();
    void storeSoldPackages();
    Value readSoldPackage(const std::string& id);
    Value awardToDeliver(const Value& package) const;
    void storeRecordOrThrow(const std::string& user, const Value& record);
    Value findAuthorizedRecord(const Request& request);
    bool isSentByPlayer(const std::string& user, const Value& params) const;
    bool wasDeleted(const std::string& user);
    void copyCallBatches(const std::string& guest, const std::string& user);
    Value continueAsNewGuest(const std::string& guest, const std::string& newGuest);
    void mergeIntoAccount(const std::string& guest, const std::string& user);
    bool hasEarnedMergeBonus(std::string guest, const std::string& user);
};
