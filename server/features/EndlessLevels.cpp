// The endless levels: generated sets of levels after the last designed one.
#include "Feature.h"

#include <tuple>

namespace {

// When new designed levels are available, the set of endless levels ends soon: the player gets this time for each level
// that remains in it.
constexpr int64_t SECONDS_PER_REMAINING_LEVEL = 6 * 3600;

void initRecord(const Value& record, const CallContext&)
{
    record.set("endGame", Value::record());
}

/// Starts a set of endless levels. A set with at least one victory is not replaced: then a second device has started
/// another one while it was offline.
Value startLevelSet(const PlayerCall& call)
{
    const Value set = call.record["endGame"];
    if (set["active"] && set["current_level"].integer() > 1)
        return {};
    set.set("seed", call.params["seed"].integer());
    set.set("current_level", 1);
    set.set("complete_sets", toValidAmount(set["complete_sets"]));
    set.set("active", true);
    set.set("history", Value::list());
    set.set("expire", {});
    return {};
}

/// Returns the entry of a level: its number, whether it was won, the losses, the close losses. Returns none if the
/// number is not valid or no set was started. The set may be over, since the device may have been offline.
Value findOrAddLevelEntry(const Value& set, const Value& level)
{
    constexpr int64_t MAX_LEVELS_PER_SET = 1000;
    const int64_t number = level.integer();
    if (number < 1 || number > MAX_LEVELS_PER_SET || !set["seed"])
        return {};
    const auto place = static_cast<size_t>(number - 1);
    if (!set["history"][place].isList())
        set["history"].set(place, Value::list({number, 0, 0, 0}));
    return set["history"][place];
}

/// Calls from earlier versions of the game contain no seed, so they are assumed to be about the current set of levels.
bool isOfAnotherLevelSet(const Value& set, const Value& params)
{
    return params.has("seed") && params["seed"] != set["seed"];
}

/// Records a victory. Its reward is given even if the set is already over.
Value winLevel(const PlayerCall& call)
{
    const Value set = call.record["endGame"], &params = call.params;
    if (isOfAnotherLevelSet(set, params)) {
        giveReward(call, RewardVO::read(params["awards_data"]));
        return {};
    }
    const Value attempts = findOrAddLevelEntry(set, params["end_game_level"]);
    if (attempts.isNone() || attempts[1])
        return {};
    attempts.set(size_t{1}, 1);
    giveReward(call, RewardVO::read(params["awards_data"]));
    if (!set["active"])
        return {};
    set.set("current_level", params["end_game_level"].integer() + 1);
    // the game starts the next set with `single/startEndGame`
    if (params["set_complete"]) {
        addToCount(set, "complete_sets", 1);
        set.set("current_level", 1);
        set.set("active", false);
        set.set("expire", {});
    }
    return {};
}

Value loseLevel(const PlayerCall& call)
{
    if (isOfAnotherLevelSet(call.record["endGame"], call.params))
        return {};
    const Value attempts = findOrAddLevelEntry(call.record["endGame"], call.params["end_game_level"]);
    if (attempts.isNone())
        return {};
    addToCount(attempts, size_t{2}, 1);
    addToCount(attempts, size_t{3}, call.params["is_close"] ? 1 : 0);
    return {};
}

/// Returns when the set of levels ends. The first call decides it; further calls change nothing.
Value setLevelSetEndTime(const PlayerCall& call)
{
    const Value set = call.record["endGame"];
    if (!set["active"])
        return {};
    if (!set["expire"])
        set.set("expire",
                call.context.arrivalTime + SECONDS_PER_REMAINING_LEVEL *
                                               std::min<int64_t>(100, toValidAmount(call.params["levels_remaining"])));
    return set["expire"];
}

Value removeLevelSetEndTime(const PlayerCall& call)
{
    if (call.record["endGame"]["seed"])
        call.record["endGame"].set("expire", {});
    return {};
}

Value setActive(const PlayerCall& call)
{
    const Value set = call.record["endGame"];
    if (!set["seed"])
        return {};
    set.set("active", static_cast<bool>(call.params["active"]));
    if (!call.params["active"])
        set.set("expire", {});
    return {};
}

/// Keeps the guest's set of endless levels or the account's, whichever has got further.
void mergeGuest(const Value& record, const Value& guest, const Value&, const CallContext&)
{
    const auto progress = [](const Value& set) {
        return std::tuple(static_cast<bool>(set["seed"]), set["complete_sets"].integer(),
                          set["current_level"].integer());
    };
    if (progress(guest["endGame"]) > progress(record["endGame"]))
        record.set("endGame", guest["endGame"].copy());
}

const Feature::Registration ENDLESS_LEVELS{{.initRecord = initRecord,
                                            .mergeGuest = mergeGuest,
                                            .queuedCalls = {{"single/startEndGame", startLevelSet},
                                                            {"single/completeEndGame", winLevel},
                                                            {"single/failEndGame", loseLevel},
                                                            {"single/setEndGameExpire", setLevelSetEndTime},
                                                            {"single/removeEndGameExpire", removeLevelSetEndTime},
                                                            {"single/setEndGameActive", setActive}}}};

} // namespace
