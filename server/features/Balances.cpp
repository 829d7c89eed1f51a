// Coins and cash, and rewards for ads and for active play.
#include "Theme.h"

namespace {

Value addCoins(const PlayerCall& call)
{
    change(call.record["userData"], "coins", amountOf(call.params["amount"]));
    return {};
}

Value removeCoins(const PlayerCall& call)
{
    change(call.record["userData"], "coins", -amountOf(call.params["amount"]));
    return {};
}

Value removeCash(const PlayerCall& call)
{
    change(call.record["userData"], "cash", -amountOf(call.params["amount"]));
    return {};
}

Value awardMapPrize(const PlayerCall& call)
{
    credit(call, call.params);
    return {};
}

/// Gives the reward for active play, at most once in `ACTIVE_TIME_DURATION` seconds.
Value awardActiveTime(const PlayerCall& call)
{
    const Value serverData = call.record["server"], config = call.world.config();
    if (call.world.now < serverData["activeTimeFrom"].whole())
        return {};
    serverData.set("activeTimeFrom", call.world.now + amountOf(config["ACTIVE_TIME_DURATION"]));
    change(call.record["userData"], "coins", amountOf(config["ACTIVE_TIME_AWARD"]));
    return true;
}

Value placementOf(const World& context, const Value& name)
{
    for (const Value& placement : context.data["SERVER_ADS_PROFILE"]["placements"].items())
        if (placement["name"] == name)
            return placement;
    return {};
}

Value finishVideo(const PlayerCall& call)
{
    const Value placement = placementOf(call.world, call.params["name"]);
    if (!placement)
        return {};
    creditAll(call, placement["awards"]);
    raise(call.record["server"]["videos"], placement["name"].text(), call.world.now + amountOf(placement["duration"]));
    return {};
}

void make(const Value& record, const World&)
{
    record["server"].set("videos", Value::record());
}

void tell(const PlayerCall& call)
{
    const Value profile = call.world.data["SERVER_ADS_PROFILE"].copy();
    for (const Value& placement : profile["placements"].items()) {
        const int64_t ready = call.record["server"]["videos"][placement["name"].view()].whole();
        placement.set("cooldown", std::max<int64_t>(0, ready - call.world.now));
    }
    call.record["userData"].set("ads_profile", profile);
}

void merge(const Value& record, const Value& guest, const Value& shared, const World&)
{
    for (const char* currency : {"coins", "cash"})
        change(record["userData"], currency,
               guest["userData"][currency].whole() - shared["userData"][currency].whole());
    for (const auto [name, ready] : guest["server"]["videos"].members())
        raise(record["server"]["videos"], name, ready.whole());
}

const Theme::Registered BALANCES{{.make = make,
                                  .tell = tell,
                                  .merge = merge,
                                  .reports = {{"addCoins", addCoins},
                                              {"removeCoins", removeCoins},
                                              {"removeCash", removeCash},
                                              {"single/awardMapPrize", awardMapPrize},
                                              {"setPlacement", finishVideo}},
                                  .questions = {{"awardActiveTimeBonus", awardActiveTime}}}};

} // namespace
