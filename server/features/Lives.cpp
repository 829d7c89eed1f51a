// Lives are spent, won back, bought, and grow until all slots are full. They can also be unlimited for some time.
#include "Feature.h"
#include "systems/lives/LifeCounter.h"

#include <algorithm>

namespace {

constexpr int64_t LIFE_HAS_GROWN_BACK = -1;

double secondsPerLife(const CallContext& context)
{
    return LifeCounter::clampToSafeRange(context.config()["FREE_LIFE_TIME"].number());
}

} // namespace

LifeCounter addGrownLives(LifeCounter counted, const CallContext& context)
{
    return counted.atTime(std::max(counted.time, context.earliestCallTime), secondsPerLife(context));
}

bool chargeLifeForAttempt(const Value& state, int64_t countedTo, const CallContext& context)
{
    const auto one = static_cast<int64_t>(secondsPerLife(context));
    const int64_t back = std::max(state["grownBackTo"].integer(), context.earliestCallTime) + one;
    const bool hasGrownBack = one > 0 && back <= countedTo;
    if (hasGrownBack)
        state.set("grownBackTo", back);
    state.set("attempt", hasGrownBack ? LIFE_HAS_GROWN_BACK : std::max(countedTo, context.earliestCallTime));
    return !hasGrownBack;
}

bool refundLifeOfAttempt(const Value& state, int64_t countedTo, const CallContext& context)
{
    const auto one = static_cast<int64_t>(secondsPerLife(context));
    const int64_t begun = state["attempt"].integer();
    if (begun == LIFE_HAS_GROWN_BACK) {
        state.set("grownBackTo", state["grownBackTo"].integer() - one);
        return false;
    }
    // false if the life has already grown back since the attempt began
    return begun == countedTo || one == 0 || countedTo < context.earliestCallTime + one;
}

void addGrownLivesToRecord(const Value& record, const CallContext& context)
{
    const Value lives = record["lives"], serverData = record["server"];
    const LifeCounter now = addGrownLives({.lives = lives["lives"].number(),
                                           .slots = static_cast<int>(toValidAmount(lives["lifeSlots"])),
                                           .unlimitedSeconds = toValidAmount(lives["freeLives"]),
                                           .time = serverData["livesTime"].integer()},
                                          context);
    lives.set("lives", now.lives);
    lives.set("freeLives", now.unlimitedSeconds);
    serverData.set("livesTime", now.time);
}

void addLives(const PlayerCall& call, double count)
{
    addGrownLivesToRecord(call.record, call.context);
    const Value lives = call.record["lives"];
    lives.set("lives", std::clamp(lives["lives"].number() + count, 0., static_cast<double>(MAX_AMOUNT)));
}

/// Adds a time with unlimited lives. If the call was delayed, the time that has passed since then is subtracted.
void addUnlimitedLives(const PlayerCall& call, int64_t seconds)
{
    addGrownLivesToRecord(call.record, call.context.withExactCallTime());
    const Value lives = call.record["lives"];
    const int64_t passed =
        lives["freeLives"].integer() > 0 ? 0 : call.record["server"]["livesTime"].integer() - call.context.callTime;
    addToCount(lives, "freeLives", std::max<int64_t>(0, seconds - passed));
}

void givePackage(const PlayerCall& call, const Value& award)
{
    addGrownLivesToRecord(call.record, call.context);
    const Value lives = call.record["lives"];
    if (award["lives"] == "slot")
        addToCount(lives, "lifeSlots", toValidAmount(award["interval"]));
    else if (award["lives"] == "refil")
        lives.set("lives", std::max(lives["lives"].number(), lives["lifeSlots"].number()));
    giveReward(call, RewardVO::read(award));
}

namespace {

void initRecord(const Value& record, const CallContext& context)
{
    const Value fresh = context.tables["SERVER_NEW_PLAYER"];
    const int64_t slots = fresh["lifeSlots"] ? toValidAmount(fresh["lifeSlots"]) : 4;
    record.set("lives", Value::record({{"lives", fresh.has("lives") ? toValidAmount(fresh["lives"]) : slots},
                                       {"lifeSlots", slots},
                                       {"freeLives", 0}}));
    record["server"].set("livesTime", context.callTime);
}

/// Adds the present lives and the time at which they were counted, since the response may be delayed.
void updateLivesInResponse(const Value& response, const CallContext& context)
{
    addGrownLivesToRecord(response, context);
    response["lives"].set("at", response["server"]["livesTime"]);
}

void fillGameStartResponse(const PlayerCall& call)
{
    updateLivesInResponse(call.record, call.context);
    call.record.set("buyLivesPackages", call.context.tables["SERVER_BUY_LIVES_PACKAGES"]);
}

/// Starts an attempt, which costs a life unless lives are unlimited. Less than one whole life is never spent.
Value removeLife(const PlayerCall& call)
{
    const Value lives = call.record["lives"], serverData = call.record["server"];
    serverData.set("isPlaying", true);
    if (!chargeLifeForAttempt(serverData, serverData["livesTime"].integer(), call.context))
        return {};
    addGrownLivesToRecord(call.record, call.context);
    if (lives["freeLives"].integer() == 0 && lives["lives"].number() >= 1)
        lives.set("lives", lives["lives"].number() - 1);
    return {};
}

/// Adds a life. After a victory it is added even if all slots are full, otherwise only if a slot is free. When the
/// player buys all lives at once, the game sends this call once for each slot.
Value addLife(const PlayerCall& call)
{
    if (call.params["isRefill"]) {
        givePackage(call, Value::record({{"lives", "refil"}}));
        return {};
    }
    const Value lives = call.record["lives"], serverData = call.record["server"];
    if (serverData["isPlaying"] && !refundLifeOfAttempt(serverData, serverData["livesTime"].integer(), call.context)) {
        serverData.set("isPlaying", false);
        return {};
    }
    addGrownLivesToRecord(call.record, call.context);
    if (serverData["isPlaying"] || lives["lives"].integer() < lives["lifeSlots"].integer())
        addLives(call, 1);
    serverData.set("isPlaying", false);
    return {};
}

/// Returns the lives with the latest order of each package. Does not change the record, because another device may
/// still report an earlier attempt.
Value getLives(const PlayerCall& call)
{
    const Value response = call.record.copy();
    updateLivesInResponse(response, call.context);
    response["lives"].set("orders", response["server"]["livesOrders"]);
    return response["lives"];
}

Value findPackage(const CallContext& context, const Value& id)
{
    for (const Value& package : context.tables["SERVER_BUY_LIVES_PACKAGES"].items())
        if (package["id"].equalsLoosely(id))
            return package;
    return {};
}

/// Sells lives for coins. The response contains the new lives, since the device may be offline afterwards. The game
/// repeats the call if the response was lost, perhaps after another purchase, so orders that were already carried out
/// are not charged again.
Value buyLives(const PlayerCall& call)
{
    const Value serverData = call.record["server"], order = call.params["order"];
    const Value package = findPackage(call.context, call.params["package_id"]), user = call.record["userData"];
    const std::string id = package["id"].text();
    if (!serverData["livesOrders"].isRecord())
        serverData.set("livesOrders", Value::record({}));
    if (order && serverData["livesOrders"][id] == order)
        return getLives(call);
    const int64_t price = toValidAmount(package["price"]);
    // the game sends the price that the player has seen
    const bool isPrice = !call.params.has("price") || call.params["price"].integer() == price;
    if (!package || !isPrice || user["coins"].integer() < price)
        return {};
    addToCount(user, "coins", -price);
    givePackage(call, package["award"]);
    serverData["livesOrders"].set(id, order);
    return getLives(call);
}

/// Keeps the higher number of lives of both, and adds up the unlimited time, which may have been bought.
void mergeGuest(const Value& record, const Value& guest, const Value& shared, const CallContext&)
{
    const Value lives = record["lives"], from = guest["lives"];
    lives.set("lives", std::max(lives["lives"].number(), from["lives"].number()));
    raiseCountTo(lives, "lifeSlots", from["lifeSlots"].integer());
    addToCount(lives, "freeLives", from["freeLives"].integer() - shared["lives"]["freeLives"].integer());
}

const Feature::Registration LIVES{{.initRecord = initRecord,
                                   .fillGameStartResponse = fillGameStartResponse,
                                   .mergeGuest = mergeGuest,
                                   .queuedCalls = {{"single/removeLife", removeLife}, {"single/addLife", addLife}},
                                   .directCalls = {{"single/getLives", getLives}, {"single/buyLives", buyLives}}}};

} // namespace
