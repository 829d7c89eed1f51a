// Lives are spent, won back, bought, and grow until all slots are full. They can also be unlimited for some time.
#include "Theme.h"
#include "systems/lives/LifeCounter.h"

#include <algorithm>

namespace {

constexpr int64_t HAS_GROWN_BACK = -1;

double secondsForOne(const World& context)
{
    return LifeCounter::sound(context.config()["FREE_LIFE_TIME"].number());
}

} // namespace

LifeCounter countLives(LifeCounter counted, const World& context)
{
    return counted.at(std::max(counted.time, context.earliest), secondsForOne(context));
}

bool beginAttempt(const Value& state, int64_t countedTo, const World& context)
{
    const auto one = static_cast<int64_t>(secondsForOne(context));
    const int64_t back = std::max(state["grownBackTo"].whole(), context.earliest) + one;
    const bool hasGrownBack = one > 0 && back <= countedTo;
    if (hasGrownBack)
        state.set("grownBackTo", back);
    state.set("attempt", hasGrownBack ? HAS_GROWN_BACK : std::max(countedTo, context.earliest));
    return !hasGrownBack;
}

bool winAttempt(const Value& state, int64_t countedTo, const World& context)
{
    const auto one = static_cast<int64_t>(secondsForOne(context));
    const int64_t begun = state["attempt"].whole();
    if (begun == HAS_GROWN_BACK) {
        state.set("grownBackTo", state["grownBackTo"].whole() - one);
        return false;
    }
    // otherwise the life has already grown back
    return begun == countedTo || one == 0 || countedTo < context.earliest + one;
}

void growLives(const Value& record, const World& context)
{
    const Value lives = record["lives"], serverData = record["server"];
    const LifeCounter now = countLives({.lives = lives["lives"].number(),
                                        .slots = static_cast<int>(amountOf(lives["lifeSlots"])),
                                        .unlimitedSeconds = amountOf(lives["freeLives"]),
                                        .time = serverData["livesTime"].whole()},
                                       context);
    lives.set("lives", now.lives);
    lives.set("freeLives", now.unlimitedSeconds);
    serverData.set("livesTime", now.time);
}

void addLives(const PlayerCall& call, double count)
{
    growLives(call.record, call.world);
    const Value lives = call.record["lives"];
    lives.set("lives", std::clamp(lives["lives"].number() + count, 0., static_cast<double>(MOST)));
}

/// Adds a time with unlimited lives. If the call was delayed, the time that has passed since then is subtracted.
void addUnlimitedLives(const PlayerCall& call, int64_t seconds)
{
    growLives(call.record, call.world.atTheLatest());
    const Value lives = call.record["lives"];
    const int64_t passed =
        lives["freeLives"].whole() > 0 ? 0 : call.record["server"]["livesTime"].whole() - call.world.now;
    change(lives, "freeLives", std::max<int64_t>(0, seconds - passed));
}

void grantLives(const PlayerCall& call, const Value& award)
{
    growLives(call.record, call.world);
    const Value kind = award["lives"], lives = call.record["lives"];
    if (kind == "slot")
        change(lives, "lifeSlots", amountOf(award["interval"]));
    else if (kind == "refil")
        lives.set("lives", std::max(lives["lives"].number(), lives["lifeSlots"].number()));
    else if (const int64_t unit = LifeCounter::secondsOf(kind.view()); unit > 0)
        addUnlimitedLives(call, std::min(unit * amountOf(award["interval"]), MOST));
}

namespace {

void make(const Value& record, const World& context)
{
    const Value fresh = context.data["SERVER_NEW_PLAYER"];
    const int64_t slots = fresh["lifeSlots"] ? amountOf(fresh["lifeSlots"]) : 4;
    record.set("lives", Value::record({{"lives", fresh.has("lives") ? amountOf(fresh["lives"]) : slots},
                                       {"lifeSlots", slots},
                                       {"freeLives", 0}}));
    record["server"].set("livesTime", context.now);
}

/// Adds the present lives and the time at which they were counted, since the response may be delayed.
void tellLives(const Value& response, const World& context)
{
    growLives(response, context);
    response["lives"].set("at", response["server"]["livesTime"]);
}

void tell(const PlayerCall& call)
{
    tellLives(call.record, call.world);
    call.record.set("buyLivesPackages", call.world.data["SERVER_BUY_LIVES_PACKAGES"]);
}

/// Starts an attempt, which costs a life unless lives are unlimited. Less than one whole life is never spent.
Value remove(const PlayerCall& call)
{
    const Value lives = call.record["lives"], serverData = call.record["server"];
    serverData.set("isPlaying", true);
    if (!beginAttempt(serverData, serverData["livesTime"].whole(), call.world))
        return {};
    growLives(call.record, call.world);
    if (lives["freeLives"].whole() == 0 && lives["lives"].number() >= 1)
        lives.set("lives", lives["lives"].number() - 1);
    return {};
}

/// Adds a life. After a victory it is added even if all slots are full, otherwise only if a slot is free. When the
/// player buys all lives at once, the game sends this call once for each slot.
Value add(const PlayerCall& call)
{
    if (call.params["isRefill"]) {
        grantLives(call, Value::record({{"lives", "refil"}}));
        return {};
    }
    const Value lives = call.record["lives"], serverData = call.record["server"];
    if (serverData["isPlaying"] && !winAttempt(serverData, serverData["livesTime"].whole(), call.world)) {
        serverData.set("isPlaying", false);
        return {};
    }
    growLives(call.record, call.world);
    if (serverData["isPlaying"] || lives["lives"].whole() < lives["lifeSlots"].whole())
        addLives(call, 1);
    serverData.set("isPlaying", false);
    return {};
}

/// Returns the lives with the latest order of each package. Does not change the record, because another device may
/// still report an earlier attempt.
Value get(const PlayerCall& call)
{
    const Value response = call.record.copy();
    tellLives(response, call.world);
    response["lives"].set("orders", response["server"]["livesOrders"]);
    return response["lives"];
}

Value packageOf(const World& context, const Value& id)
{
    for (const Value& package : context.data["SERVER_BUY_LIVES_PACKAGES"].items())
        if (package["id"].isLike(id))
            return package;
    return {};
}

/// Sells lives for coins. The response contains the new lives, since the device may be offline afterwards. The game
/// repeats the call if the response was lost, perhaps after another purchase, so orders that were already carried out
/// are not charged again.
Value buy(const PlayerCall& call)
{
    const Value serverData = call.record["server"], order = call.params["order"];
    const Value package = packageOf(call.world, call.params["package_id"]), user = call.record["userData"];
    const std::string id = package["id"].text();
    if (!serverData["livesOrders"].isRecord())
        serverData.set("livesOrders", Value::record({}));
    if (order && serverData["livesOrders"][id] == order)
        return get(call);
    const int64_t price = amountOf(package["price"]);
    // the game sends the price that the player has seen
    const bool isPrice = !call.params.has("price") || call.params["price"].whole() == price;
    if (!package || !isPrice || user["coins"].whole() < price)
        return {};
    change(user, "coins", -price);
    grantLives(call, package["award"]);
    serverData["livesOrders"].set(id, order);
    return get(call);
}

/// Keeps the higher number of lives of both, and adds up the unlimited time, which may have been bought.
void merge(const Value& record, const Value& guest, const Value& shared, const World&)
{
    const Value lives = record["lives"], from = guest["lives"];
    lives.set("lives", std::max(lives["lives"].number(), from["lives"].number()));
    raise(lives, "lifeSlots", from["lifeSlots"].whole());
    change(lives, "freeLives", from["freeLives"].whole() - shared["lives"]["freeLives"].whole());
}

const Theme::Registered LIVES{{.make = make,
                               .tell = tell,
                               .merge = merge,
                               .reports = {{"single/removeLife", remove}, {"single/addLife", add}},
                               .questions = {{"single/getLives", get}, {"single/buyLives", buy}}}};

} // namespace
