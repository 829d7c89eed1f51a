// The daily bonus: one free spin of the slot machine each day, with better rewards for several days in a row.
#include "Feature.h"

#include <random>

namespace {

constexpr int64_t MAX_DAYS_IN_ROW = 6;
constexpr int64_t MAX_CLOCK_DIFFERENCE = 5; // seconds by which the clocks of server and device may differ

void initRecord(const Value& record, const CallContext&)
{
    record["server"].set("spins", Value::record({{"day", 0}, {"next", 0}, {"last", {}}}));
}

int64_t spinCooldown(const CallContext& context)
{
    return toValidAmount(context.tables["SERVER_DAILY_BONUS"]["cooldown"]);
}

/// Returns for how many days in a row the player has come. The series ends when a free spin has been available for 48
/// hours or more. A shorter limit would end it for players who come each day, but at different hours.
int64_t daysPlayedInRow(const Value& spins, const CallContext& context)
{
    constexpr int64_t STREAK_TIMEOUT = 48 * 3600; // in seconds
    return context.callTime < spins["next"].integer() + std::max(STREAK_TIMEOUT, spinCooldown(context))
               ? spins["day"].integer()
               : 0;
}

void fillGameStartResponse(const PlayerCall& call)
{
    const Value table = call.context.tables["SERVER_DAILY_BONUS"], spins = call.record["server"]["spins"];
    if (!table)
        return;
    const int64_t wait = std::max<int64_t>(0, spins["next"].integer() - call.context.callTime);
    call.record.set("dailyBonus",
                    Value::record({{"config", table["config"]}, {"freeSpin", wait == 0}, {"timeOut", wait}}));
    call.record.set("sequential_daily_bonus", Value::record({{"paytable", table["paytable"]},
                                                             {"spin", wait == 0},
                                                             {"sequential_spin", daysPlayedInRow(spins, call.context)},
                                                             {"cooldown", wait}}));
}

/// Returns a random row. Each row has a weight, which decides how likely it is.
Value pickRandomRow(const Value& rows)
{
    int64_t sum = 0;
    for (const Value& row : rows.items())
        sum += toValidAmount(row["weight"]);
    if (sum == 0)
        return {};
    static std::mt19937 random{std::random_device()()};
    int64_t left = std::uniform_int_distribution<int64_t>(0, sum - 1)(random);
    for (const Value& row : rows.items())
        if ((left -= toValidAmount(row["weight"])) < 0)
            return row;
    return {};
}

bool payForSpin(const PlayerCall& call)
{
    const Value config = call.context.tables["SERVER_DAILY_BONUS"]["config"], user = call.record["userData"];
    const char* currency = config["spinCostCurrency"] == "cash" ? "cash" : "coins";
    const int64_t cost = toValidAmount(config["spinCost"]);
    if (cost == 0 || user[currency].integer() < cost)
        return false;
    addToCount(user, currency, -cost);
    return true;
}

/// Spins the slot machine. If a free spin is requested before it is due, the response to the last one was lost, so its
/// result is sent again.
Value spin(const PlayerCall& call)
{
    const Value spins = call.record["server"]["spins"];
    const bool isDue = call.context.callTime + MAX_CLOCK_DIFFERENCE >= spins["next"].integer(),
               isPaid = static_cast<bool>(call.params["paid"]);
    const auto answer = [&](const Value& id) {
        return Value::record(
            {{"id", id}, {"cooldown", std::max<int64_t>(0, spins["next"].integer() - call.context.callTime)}});
    };
    if (!isPaid && !isDue)
        return answer(spins["last"]);
    if (isPaid && !payForSpin(call))
        return {};
    const Value row = pickRandomRow(call.context.tables["SERVER_DAILY_BONUS"]["paytable"]);
    if (row.isNone())
        return {};
    giveReward(call, RewardVO::read(row["award"]));
    giveReward(call, RewardVO::read(call.params["awards"]));
    if (isDue) {
        spins.set("day", std::min(MAX_DAYS_IN_ROW, daysPlayedInRow(spins, call.context) + 1));
        spins.set("next", call.context.callTime + spinCooldown(call.context));
    }
    spins.set("last", row["id"]);
    return answer(row["id"]);
}

void mergeGuest(const Value& record, const Value& guest, const Value&, const CallContext&)
{
    const Value spins = record["server"]["spins"], from = guest["server"]["spins"];
    for (const char* name : {"day", "next"})
        raiseCountTo(spins, name, from[name].integer());
}

const Feature::Registration DAILY_BONUS{{.initRecord = initRecord,
                                         .fillGameStartResponse = fillGameStartResponse,
                                         .mergeGuest = mergeGuest,
                                         .directCalls = {{"single/sequentialDailyBonus", spin}}}};

} // namespace
