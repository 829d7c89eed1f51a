#pragma once

#include "Database.h"

#include <string>

/// The secrets by which the game proves that a request comes from the player: other players may know the player's id.
/// Each device gets its own secret when it signs in. Only hashes are stored.
///
/// Accounts that are older than this feature need no secret until the game has used the one that it received.
class Secrets {
public:
    explicit Secrets(Database& database) : _database(database) {}

    std::string create(const std::string& user);
    bool isValid(const std::string& user, const std::string& secret);
    /// Returns whether the secret is valid for this player, or the account still needs none.
    bool allowsRequest(const std::string& user, const std::string& secret);
    void allowRequestsWithoutSecret(const std::string& user);

    /// `size` is the number of random bytes. The text has two hexadecimal digits for each.
    static std::string randomHex(int size);

private:
    Database& _database;
};
