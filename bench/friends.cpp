// Measures the server's work when the game starts. The player and 50 friends have won nearly all levels.
#include "Accounts.h"
#include "Bench.h"
#include "codec/Json.h"

namespace {

constexpr int LEVELS = 2500, FRIEND_COUNT = 50;

Value createVeteranAccount(Accounts& accounts, const std::string& name)
{
    // Both names refer to the same data, so what is added to the user below is part of the
    // returned record.
    const Value record = accounts.create(name), user = record["userData"];
    for (int level = 1; level <= LEVELS; ++level) {
        user["levelNums"].add(level);
        user["highScores"].add(4000 + level);
        for (const char* count : {"levelStars", "realLevelWins", "realLevelFails", "fuuuFactor"})
            user[count].add(1);
        const Value attempt = Value::list({1, 0, 1'700'000'000, 1'700'000'000 + level, 0, 90});
        // The copies make the three attempts separate values instead of three references to one
        // list.
        user["difficulty"].add(Value::list({attempt, attempt.copy(), attempt.copy()}));
    }
    return record;
}

} // namespace

int main()
{
    Accounts accounts({.databaseFile = ":memory:",
                       .now = [] { return int64_t{1'700'000'000}; },
                       .userOfToken = [](const std::string& token) { return token; }});
    // Creates 51 accounts: member0 logs in below, and the other 50 are the friends.
    for (int i = 0; i <= FRIEND_COUNT; ++i) {
        const std::string name = "member" + std::to_string(i);
        accounts.store(name, createVeteranAccount(accounts, name));
    }
    const Value login = Value::record({{"token", "member0"}});
    return Bench::countInstructions({"friends", "instructions for the answer", 400e6}, 1, [&] {
        // A smaller answer would mean that much of the accounts' data is missing. Aborting makes
        // the counting process fail, so such an answer is not reported as a good result.
        if (Json::write(accounts.initGame({"member0", "", login})).size() < 1'000'000)
            std::abort();
    });
}
