#pragma once

#include "Database.h"

#include <string>

/// What a game shows besides its player's id, which others may know. Each start that signs in gets a secret of its own,
/// so that a player has several devices. Only their hashes are kept.
///
/// An account from before there were secrets needs none until its game has shown the one that it was given.
class Secrets {
public:
    explicit Secrets(Database& database) : _database(database) {}

    std::string give(const std::string& user);
    bool isKnown(const std::string& user, const std::string& secret);
    /// Whether a call with this secret, or with none, is the player's own.
    bool opens(const std::string& user, const std::string& secret);
    void needsNone(const std::string& user);

    /// Of so many bytes, as text.
    static std::string random(int size);

private:
    Database& _database;
};
