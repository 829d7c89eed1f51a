#pragma once

#include "codec/Value.h"

#include <initializer_list>
#include <map>
#include <string>
#include <string_view>
#include <vector>

struct LifeCounter;

/// What a change depends on besides the player.
struct World {
    Value data;        // the game's own tables
    int64_t now = 0;   // when the player did it, in seconds since 1970
    Value people;      // of the social network, by their ids: see friends.json
    int64_t heard = 0; // when the server was told, which may be much later
    /// Nobody may know when it was, if the device's clock was set. Then `now` is the latest moment, so that nothing has
    /// run out that was won, and this the earliest: the lives that were lost have grown back since.
    int64_t earliest = 0;

    Value config() const { return data["CONFIG"]; }
    World atTheLatest() const
    {
        World latest = *this;
        latest.earliest = now;
        return latest;
    }
};

/// Everybody's records, for what one player does to another.
class Players {
public:
    virtual ~Players() = default;
    /// None when there is no such player.
    virtual Value find(const std::string& user) = 0;
    /// Of a player's `userData` what friends see; none when there is no such player.
    virtual Value seen(const std::string& user) = 0;
    /// False for a record that has grown out of all reason: the old one stays.
    virtual bool store(const std::string& user, const Value& record) = 0;
    /// A new one.
    virtual Value make(const std::string& user) = 0;
    /// Who is signed in at the social network, without this one.
    virtual std::vector<std::string> members(const std::string& besides) = 0;
    /// False for an order that another player has had: each is delivered once.
    virtual bool claimOrder(const std::string& order, const std::string& user) = 0;
    /// A package that was ever sold for money, by its id or by its name at the device's store; none if it never was.
    virtual Value findSold(const std::string& package, const std::string& product) = 0;
};

/// A call of the game, on the record of the player who made it. One that makes no sense changes nothing. Several themes
/// may hear the same.
struct PlayerCall {
    const std::string& user;
    const Value& record;
    const Value& params;
    const World& world;
    Players& players;
};

/// One theme of a player's record: lives, items, events … Each stands in a file of its own and registers itself.
///
/// A record has the form in which a starting game reads it. Its member "server" is what only the server knows: when
/// lives were counted last, which orders were paid.
struct Theme {
    using Answer = Value (*)(const PlayerCall& call);
    using Calls = std::map<std::string, Answer, std::less<>>;

    /// Adds what a new player has of it.
    void (*make)(const Value& record, const World& world) = nullptr;
    /// Changes a copy of the record into what a starting game is told.
    void (*tell)(const PlayerCall& call) = nullptr;
    /// Takes a guest's share over into the account of the same person. What is `shared` the account has had already.
    void (*merge)(const Value& record, const Value& guest, const Value& shared, const World& world) = nullptr;
    /// Changes that the game only reports. What the last one of a batch answers, if anything, is the batch's answer.
    Calls reports = {};
    /// What the game asks and waits for. None is an error.
    Calls questions = {};

    static const std::vector<const Theme*>& all() { return list(); }

    struct Registered;

private:
    static std::vector<const Theme*>& list();
};

/// Beside the theme's own code: `static const Theme::Registered LIVES{{.make = …}};`
struct Theme::Registered {
    Theme theme;
    explicit Registered(Theme own) : theme(std::move(own)) { list().push_back(&theme); }
};

// ---- what all themes count with

constexpr int64_t MOST = 2'000'000'000; // of anything

/// A sound amount, whatever was sent.
int64_t amountOf(const Value& value);

template <class Key>
void change(const Value& counts, Key key, int64_t by)
{
    const int64_t now = counts[key].whole() + by;
    counts.set(key, now < 0 ? 0 : now > MOST ? MOST : now);
}

template <class Key>
void raise(const Value& counts, Key key, int64_t to)
{
    if (const int64_t now = counts[key].whole(); now < to || counts[key].isNone())
        counts.set(key, now < to ? to : now);
}

/// Members of records are changed one by one, everything else is replaced.
void layOver(const Value& record, const Value& changes);

/// The list's record with this name; made when it is missing. One beyond all reason is not kept.
Value entryOf(const Value& list, const Value& name);

/// Gives what a reward holds: {"coins": 5, "cash": 1, "lives": {"type": "duration", "amount": 600},
/// "helpers": [{"helper": "bomb", "amount": 2}]}. Lives that are a plain number are seconds.
void credit(const PlayerCall& call, const Value& award);
/// The same for a list of {"name": "bomb", "amount": 2}, as levels and videos give it.
void creditAll(const PlayerCall& call, const Value& rewards);
/// What there is at the moment; a count goes back for no late report.
LifeCounter countLives(LifeCounter counted, const World& world);
/// An attempt begins: whether it costs anything still. What another device has counted since may include the time in
/// which the life has grown back; one grows after the other. `own` keeps what that takes.
bool beginAttempt(const Value& own, int64_t countedTo, const World& world);
/// It was won: whether it gives back what it has cost.
bool winAttempt(const Value& own, int64_t countedTo, const World& world);
/// Brings the lives up to the moment.
void growLives(const Value& record, const World& world);
void addLives(const PlayerCall& call, double lives);
void addUnlimitedLives(const PlayerCall& call, int64_t seconds);
/// As packages of the store give them: {"lives": "hour", "interval": 2}.
void grantLives(const PlayerCall& call, const Value& award);
