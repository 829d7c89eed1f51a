// The daily bonus: one free spin of the slot machine each day, with better rewards for several days in a row.
#include "Theme.h"

#include <random>

namespace {

constexpr int64_t LAST_DAY = 6;
constexpr int64_t CLOCKS_DIFFER = 5; // seconds by which the clocks of server and device may differ

void make(const Value& record, const World&)
{
    record["server"].set("spins", Value::record({{"day", 0}, {"next", 0}, {"last", {}}}));
}

int64_t cooldownOf(const World& context)
{
    return amountOf(context.data["SERVER_DAILY_BONUS"]["cooldown"]);
}

/// Returns for how many days in a row the player has come. The series ends when a free spin has been available for 48
/// hours or more. A shorter limit would end it for players who come each day, but at different hours.
int64_t dayOf(const Value& spins, const World& context)
{
    constexpr int64_t MOST = 48 * 3600; // in seconds
    return context.now < spins["next"].whole() + std::max(MOST, cooldownOf(context)) ? spins["day"].whole() : 0;
}

void tell(const PlayerCall& call)
{
    const Value table = call.world.data["SERVER_DAILY_BONUS"], spins = call.record["server"]["spins"];
    if (!table)
        return;
    const int64_t wait = std::max<int64_t>(0, spins["next"].whole() - call.world.now);
    call.record.set("dailyBonus",
                    Value::record({{"config", table["config"]}, {"freeSpin", wait == 0}, {"timeOut", wait}}));
    call.record.set("sequential_daily_bonus", Value::record({{"paytable", table["paytable"]},
                                                             {"spin", wait == 0},
                                                             {"sequential_spin", dayOf(spins, call.world)},
                                                             {"cooldown", wait}}));
}

/// Returns a random row of the table. The rows' weights decide how likely each is.
Value draw(const Value& rows)
{
    int64_t sum = 0;
    for (const Value& row : rows.items())
        sum += amountOf(row["weight"]);
    if (sum == 0)
        return {};
    static std::mt19937 random{std::random_device()()};
    int64_t left = std::uniform_int_distribution<int64_t>(0, sum - 1)(random);
    for (const Value& row : rows.items())
        if ((left -= amountOf(row["weight"])) < 0)
            return row;
    return {};
}

Value prizeOf(const Value& award)
{
    const Value helper = award["helper"];
    if (!helper)
        return award;
    if (helper == "life")
        return Value::record({{"lives", Value::record({{"type", "count"}, {"amount", 1}})}});
    return Value::record({{"helpers", Value::list({Value::record({{"helper", helper}, {"amount", 1}})})}});
}

bool pay(const PlayerCall& call)
{
    const Value config = call.world.data["SERVER_DAILY_BONUS"]["config"], user = call.record["userData"];
    const char* currency = config["spinCostCurrency"] == "cash" ? "cash" : "coins";
    const int64_t cost = amountOf(config["spinCost"]);
    if (cost == 0 || user[currency].whole() < cost)
        return false;
    change(user, currency, -cost);
    return true;
}

/// Spins the slot machine. If a free spin is requested before it is due, the response to the last one was lost, so its
/// result is sent again.
Value spin(const PlayerCall& call)
{
    const Value spins = call.record["server"]["spins"];
    const bool isDue = call.world.now + CLOCKS_DIFFER >= spins["next"].whole(),
               isPaid = static_cast<bool>(call.params["paid"]);
    const auto answer = [&](const Value& id) {
        return Value::record({{"id", id}, {"cooldown", std::max<int64_t>(0, spins["next"].whole() - call.world.now)}});
    };
    if (!isPaid && !isDue)
        return answer(spins["last"]);
    if (isPaid && !pay(call))
        return {};
    const Value row = draw(call.world.data["SERVER_DAILY_BONUS"]["paytable"]);
    if (row.isNone())
        return {};
    credit(call, prizeOf(row["award"]));
    credit(call, call.params["awards"]);
    if (isDue) {
        spins.set("day", std::min(LAST_DAY, dayOf(spins, call.world) + 1));
        spins.set("next", call.world.now + cooldownOf(call.world));
    }
    spins.set("last", row["id"]);
    return answer(row["id"]);
}

void merge(const Value& record, const Value& guest, const Value&, const World&)
{
    const Value spins = record["server"]["spins"], from = guest["server"]["spins"];
    for (const char* name : {"day", "next"})
        raise(spins, name, from[name].whole());
}

const Theme::Registered DAILY_BONUS{
    {.make = make, .tell = tell, .merge = merge, .questions = {{"single/sequentialDailyBonus", spin}}}};

} // namespace
