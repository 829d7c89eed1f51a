// Coins and cash, and rewards for ads and for active play.
#include "Feature.h"

namespace {

Value addCoins(const PlayerCall& call)
{
    addToCount(call.record["userData"], "coins", toValidAmount(call.params["amount"]));
    return {};
}

Value removeCoins(const PlayerCall& call)
{
    // The amount is limited before the sign is changed, so a negative one can't turn the removal
    // into a gain: -50 becomes 0.
    addToCount(call.record["userData"], "coins", -toValidAmount(call.params["amount"]));
    return {};
}

Value removeCash(const PlayerCall& call)
{
    addToCount(call.record["userData"], "cash", -toValidAmount(call.params["amount"]));
    return {};
}

Value awardMapPrize(const PlayerCall& call)
{
    giveReward(call, RewardVO::read(call.params));
    return {};
}

/// Gives the reward for active play, at most once in `ACTIVE_TIME_DURATION` seconds.
Value giveActiveTimeReward(const PlayerCall& call)
{
    const Value serverData = call.record["server"], config = call.context.config();
    // "activeTimeFrom" is the earliest time of the next reward. With a duration of 600, a reward
    // at 1000 sets it to 1600: a call at 1599 gets none, a call at 1600 does.
    if (call.context.callTime < serverData["activeTimeFrom"].integer())
        return {};
    serverData.set("activeTimeFrom", call.context.callTime + toValidAmount(config["ACTIVE_TIME_DURATION"]));
    addToCount(call.record["userData"], "coins", toValidAmount(config["ACTIVE_TIME_AWARD"]));
    return true;
}

Value findAdPlacement(const CallContext& context, const Value& name)
{
    for (const Value& placement : context.tables["SERVER_ADS_PROFILE"]["placements"].items())
        if (placement["name"] == name)
            return placement;
    return {};
}

Value giveVideoReward(const PlayerCall& call)
{
    // The call only names the placement. What it gives and how long it then waits come from the
    // server's table, and an unknown name gives nothing.
    const Value placement = findAdPlacement(call.context, call.params["name"]);
    if (!placement)
        return {};
    for (const Value& award : placement["awards"].items())
        giveReward(call, RewardVO::readEntry(award));
    // Stores when the placement is ready again. Since the time is only raised, a call made earlier
    // but handled later doesn't shorten the wait: 5000 stays if it would set 4600.
    raiseCountTo(call.record["server"]["videos"], placement["name"].text(),
                 call.context.callTime + toValidAmount(placement["duration"]));
    return {};
}

void initRecord(const Value& record, const CallContext&)
{
    // Must exist before giveVideoReward and mergeGuest store times in it.
    record["server"].set("videos", Value::record());
}

void fillGameStartResponse(const PlayerCall& call)
{
    // A copy, because the cooldowns written below belong to this player and the table serves all
    // players.
    const Value profile = call.context.tables["SERVER_ADS_PROFILE"].copy();
    for (const Value& placement : profile["placements"].items()) {
        const int64_t ready = call.record["server"]["videos"][placement["name"].view()].integer();
        // The game gets the seconds left, not the time itself: ready at 1300 and called at 1200
        // gives 100, and a time already past gives 0.
        placement.set("cooldown", std::max<int64_t>(0, ready - call.context.callTime));
    }
    call.record["userData"].set("ads_profile", profile);
}

void mergeGuest(const Value& record, const Value& guest, const Value& shared, const CallContext&)
{
    // Adds only what changed since the shared record. A guest with 700 coins who began with 500
    // brings 200; one with 400 left takes 100 from the account.
    for (const char* currency : {"coins", "cash"})
        addToCount(record["userData"], currency,
                   guest["userData"][currency].integer() - shared["userData"][currency].integer());
    // The later time wins, so merging a guest doesn't make a video available sooner.
    for (const auto [name, ready] : guest["server"]["videos"].members())
        raiseCountTo(record["server"]["videos"], name, ready.integer());
}

// The reward for active play is a direct call, so PlayerRecord::handleQueuedCall, which looks only
// at queuedCalls, doesn't reach it.
const Feature::Registration BALANCES{{.initRecord = initRecord,
                                      .fillGameStartResponse = fillGameStartResponse,
                                      .mergeGuest = mergeGuest,
                                      .queuedCalls = {{"addCoins", addCoins},
                                                      {"removeCoins", removeCoins},
                                                      {"removeCash", removeCash},
                                                      {"single/awardMapPrize", awardMapPrize},
                                                      {"setPlacement", giveVideoReward}},
                                      .directCalls = {{"awardActiveTimeBonus", giveActiveTimeReward}}}};

} // namespace
