/*
 * Issues secrets and checks them against the database. create stores a hash and hands out the
 * secret itself, which can't be read back later. allowsRequest builds on isValid and also accepts
 * users listed in open_accounts, until their first valid secret removes them.
 */
#include "Secrets.h"

#include "codec/Hash.h"

#include <random>

namespace {

// The user is part of the hash, so a secret doesn't match under another id.
std::string hashSecret(const std::string& user, const std::string& secret)
{
    return Hash::hex(Hash::hmacSha256(user, secret));
}

} // namespace

/// Keeps the latest 20 secrets of a player and deletes older ones.
std::string Secrets::create(const std::string& user)
{
    const std::string secret = randomHex(16);
    _database.run("INSERT INTO secrets (user, hash) VALUES (?, ?)", {user, hashSecret(user, secret)});
    // Runs after the insert, so the new secret counts among the 20.
    _database.run("DELETE FROM secrets WHERE user = ? AND id NOT IN "
                  "(SELECT id FROM secrets WHERE user = ? ORDER BY id DESC LIMIT 20)",
                  {user, user});
    return secret;
}

bool Secrets::isValid(const std::string& user, const std::string& secret)
{
    return !secret.empty() &&
           !_database.run("SELECT id FROM secrets WHERE user = ? AND hash = ?", {user, hashSecret(user, secret)})
                .empty();
}

bool Secrets::allowsRequest(const std::string& user, const std::string& secret)
{
    // Without a valid secret, only an entry in open_accounts lets the request pass.
    if (!isValid(user, secret))
        return !_database.run("SELECT user FROM open_accounts WHERE user = ?", {user}).empty();
    _database.run("DELETE FROM open_accounts WHERE user = ?", {user});
    return true;
}

void Secrets::allowRequestsWithoutSecret(const std::string& user)
{
    // Calling this again for a listed user is no error.
    _database.run("INSERT OR IGNORE INTO open_accounts (user) VALUES (?)", {user});
}

std::string Secrets::randomHex(int size)
{
    std::random_device device;
    std::string bytes;
    // Only the low 8 bits of each random number are kept.
    for (int i = 0; i < size; ++i)
        bytes += static_cast<char>(device());
    return Hash::hex(bytes);
}
