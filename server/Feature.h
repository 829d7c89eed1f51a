#pragma once

#include "codec/Value.h"
#include "model/vos/RewardVO.h"

#include <initializer_list>
#include <map>
#include <string>
#include <string_view>
#include <vector>

struct LifeCounter;

/// When a server call was made, and the game data that it depends on.
struct CallContext {
    Value tables;               // tables of the game data, such as "CONFIG" and "SERVER_PRODUCTS"
    int64_t callTime = 0;       // when the player did what the call reports, in seconds since 1970
    Value socialNetworkMembers; // members of the social network by their ids, see friends.json
    int64_t arrivalTime = 0; // when the server received the call; much later than `callTime` if the device was offline
    /// Usually equals `callTime`. If the device's clock may be wrong, the server only knows that the call was made
    /// between `earliestCallTime` and `callTime`. Both times are used in the player's favor: unlimited lives run from
    /// `callTime`, and lost lives grow from `earliestCallTime`.
    int64_t earliestCallTime = 0;

    Value config() const { return tables["CONFIG"]; }
    CallContext withExactCallTime() const
    {
        CallContext latest = *this;
        latest.earliestCallTime = callTime;
        return latest;
    }
};

/// Gives a feature access to the records of other players.
class Players {
public:
    virtual ~Players() = default;
    /// Returns none if the player does not exist.
    virtual Value find(const std::string& user) = 0;
    /// Returns what friends see of a player (name, picture, scores), or none if the player does not exist.
    virtual Value dataVisibleToFriends(const std::string& user) = 0;
    /// Returns false and keeps the old record if the new one is too large.
    virtual bool store(const std::string& user, const Value& record) = 0;
    /// Creates the record of a player who has not used this server yet, such as a friend who is sent a gift.
    virtual Value create(const std::string& user) = 0;
    /// The ids of the social network's members, without `besides`.
    virtual std::vector<std::string> socialNetworkMemberIds(const std::string& besides) = 0;
    /// Records that the player has received this order. Returns false if another player has.
    virtual bool claimOrder(const std::string& order, const std::string& user) = 0;
    /// Finds a package that is or was sold for money, by its id or by its product id at the device's store. Returns
    /// none if it was never sold.
    virtual Value findSoldPackage(const std::string& package, const std::string& product) = 0;
};

/// A server call and the record of the player who made it. Calls with invalid parameters change nothing. Several
/// features may handle the same call.
struct PlayerCall {
    const std::string& user;
    const Value& record;
    const Value& params;
    const CallContext& context;
    Players& players;
};

/// A part of the player's record with its server calls, such as lives, items or live events. Each feature has its own
/// file in `features` and registers itself.
///
/// A record has the form in which a starting game receives it. Only its member "server" is never sent: it contains, for
/// example, when lives were last counted and which orders were delivered.
struct Feature {
    using Handler = Value (*)(const PlayerCall& call);
    using Handlers = std::map<std::string, Handler, std::less<>>;

    /// Adds the feature's part to the record of a new player.
    void (*initRecord)(const Value& record, const CallContext& context) = nullptr;
    /// Changes a copy of the record into what a starting game receives.
    void (*fillGameStartResponse)(const PlayerCall& call) = nullptr;
    /// Merges a guest's part into the account of the same person. `shared` is what the account has already received,
    /// see `PlayerRecord::mergeGuest`.
    void (*mergeGuest)(const Value& record, const Value& guest, const Value& shared,
                       const CallContext& context) = nullptr;
    /// Calls that the game queues and sends in batches. The response to a batch is that of its last call that returns
    /// one.
    Handlers queuedCalls = {};
    /// Calls whose response the game waits for. Returning none means that the call failed.
    Handlers directCalls = {};

    static const std::vector<const Feature*>& all() { return registeredFeatures(); }

    struct Registration;

private:
    static std::vector<const Feature*>& registeredFeatures();
};

/// Registers a feature, at the end of its file: `const Feature::Registration LIVES{{.initRecord = …}};`
struct Feature::Registration {
    Feature feature;
    explicit Registration(Feature own) : feature(std::move(own)) { registeredFeatures().push_back(&feature); }
};

// ---- functions that all features use

constexpr int64_t MAX_AMOUNT =
    2'000'000'000; // amounts in a player's record, such as coins or seconds, never exceed this

/// Converts a value from outside to a number from 0 to `MAX_AMOUNT`.
int64_t toValidAmount(const Value& value);

/// Adds `by` to a count, which stays between 0 and `MAX_AMOUNT`.
template <class Key>
void addToCount(const Value& counts, Key key, int64_t by)
{
    const int64_t newCount = counts[key].integer() + by;
    counts.set(key, newCount < 0 ? 0 : newCount > MAX_AMOUNT ? MAX_AMOUNT : newCount);
}

/// Increases the count to `to`. Never lowers it.
template <class Key>
void raiseCountTo(const Value& counts, Key key, int64_t to)
{
    if (const int64_t currentCount = counts[key].integer(); currentCount < to || counts[key].isNone())
        counts.set(key, currentCount < to ? to : currentCount);
}

/// Copies all changes into the record. Members that are records themselves are changed member by member.
void applyChanges(const Value& record, const Value& changes);

/// Returns the entry with this name. If there is none, returns a new one, which is only stored if the list is not too
/// long.
Value findOrAddEntry(const Value& list, const Value& name);

void giveReward(const PlayerCall& call, const RewardVO& reward);
/// Returns the count with the lives that have grown until `context.earliestCallTime`. Does nothing if the lives were
/// already counted at a later time.
LifeCounter addGrownLives(LifeCounter counted, const CallContext& context);
/// Records the start of an attempt in `state` and returns whether it costs a life. A device without a network reports
/// attempts late: if the life has already grown back before `countedTo`, the time until which the server has counted
/// the lives, the attempt costs nothing. The lives of several late attempts grow back one after the other, so `state`
/// also stores when the last of them had.
bool chargeLifeForAttempt(const Value& state, int64_t countedTo, const CallContext& context);
/// Returns whether winning the attempt gives back the life that it has cost.
bool refundLifeOfAttempt(const Value& state, int64_t countedTo, const CallContext& context);
/// Adds the lives that have grown since they were last counted.
void addGrownLivesToRecord(const Value& record, const CallContext& context);
void addLives(const PlayerCall& call, double lives);
void addUnlimitedLives(const PlayerCall& call, int64_t seconds);
/// Gives the contents of a package of the store, which can also be more slots for lives, or lives for all slots.
void givePackage(const PlayerCall& call, const Value& award);
