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

    std::string give(const std::string& user);
    bool isKnown(const std::string& user, const std::string& secret);
    /// Returns whether the secret is valid for this player, or the account still needs none.
    bool opens(const std::string& user, const std::string& secret);
    void needsNone(const std::string& user);

    /// Returns random bytes as hexadecimal text.
    static std::string random(int size);

private:
    Database& _database;
};
