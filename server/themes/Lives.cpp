// Lives: spent, given back, bought, and growing again until all slots are full. For some time they may cost nothing.
#include "Theme.h"
#include "systems/lives/LifeCounter.h"

#include <algorithm>

namespace {

constexpr int64_t HAS_GROWN_BACK = -1;

double secondsForOne(const World& world)
{
    return LifeCounter::sound(world.config()["FREE_LIFE_TIME"].number());
}

} // namespace

LifeCounter countLives(LifeCounter counted, const World& world)
{
    return counted.at(std::max(counted.time, world.earliest), secondsForOne(world));
}

bool beginAttempt(const Value& own, int64_t countedTo, const World& world)
{
    const auto one = static_cast<int64_t>(secondsForOne(world));
    const int64_t back = std::max(own["grownBackTo"].whole(), world.earliest) + one;
    const bool hasGrownBack = one > 0 && back <= countedTo;
    if (hasGrownBack)
        own.set("grownBackTo", back);
    own.set("attempt", hasGrownBack ? HAS_GROWN_BACK : std::max(countedTo, world.earliest));
    return !hasGrownBack;
}

bool winAttempt(const Value& own, int64_t countedTo, const World& world)
{
    const auto one = static_cast<int64_t>(secondsForOne(world));
    const int64_t begun = own["attempt"].whole();
    if (begun == HAS_GROWN_BACK) {
        own.set("grownBackTo", own["grownBackTo"].whole() - one);
        return false;
    }
    return begun == countedTo || one == 0 || countedTo < world.earliest + one; // or else it has grown back meanwhile
}

void growLives(const Value& record, const World& world)
{
    const Value lives = record["lives"], own = record["server"];
    const LifeCounter now = countLives({.lives = lives["lives"].number(),
                                        .slots = static_cast<int>(amountOf(lives["lifeSlots"])),
                                        .unlimitedSeconds = amountOf(lives["freeLives"]),
                                        .time = own["livesTime"].whole()},
                                       world);
    lives.set("lives", now.lives);
    lives.set("freeLives", now.unlimitedSeconds);
    own.set("livesTime", now.time);
}

void addLives(const PlayerCall& call, double count)
{
    growLives(call.record, call.world);
    const Value lives = call.record["lives"];
    lives.set("lives", std::clamp(lives["lives"].number() + count, 0., static_cast<double>(MOST)));
}

/// Reported late, a part of them has passed.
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

void make(const Value& record, const World& world)
{
    const Value fresh = world.data["SERVER_NEW_PLAYER"];
    const int64_t slots = fresh["lifeSlots"] ? amountOf(fresh["lifeSlots"]) : 4;
    record.set("lives", Value::record({{"lives", fresh.has("lives") ? amountOf(fresh["lives"]) : slots},
                                       {"lifeSlots", slots},
                                       {"freeLives", 0}}));
    record["server"].set("livesTime", world.now);
}

/// As they are now, and when that is: the answer may be long on its way.
void tellLives(const Value& told, const World& world)
{
    growLives(told, world);
    told["lives"].set("at", told["server"]["livesTime"]);
}

void tell(const PlayerCall& call)
{
    tellLives(call.record, call.world);
    call.record.set("buyLivesPackages", call.world.data["SERVER_BUY_LIVES_PACKAGES"]);
}

/// An attempt begins. It costs nothing while lives are unlimited, and no part of a life is spent.
Value remove(const PlayerCall& call)
{
    const Value lives = call.record["lives"], own = call.record["server"];
    own.set("isPlaying", true);
    if (!beginAttempt(own, own["livesTime"].whole(), call.world))
        return {};
    growLives(call.record, call.world);
    if (lives["freeLives"].whole() == 0 && lives["lives"].number() >= 1)
        lives.set("lives", lives["lives"].number() - 1);
    return {};
}

/// A victory gives a life back, however many there are. Others fill the slots: who buys all lives at once sends one for
/// each slot, and has just as many then.
Value add(const PlayerCall& call)
{
    if (call.params["isRefill"]) {
        grantLives(call, Value::record({{"lives", "refil"}}));
        return {};
    }
    const Value lives = call.record["lives"], own = call.record["server"];
    if (own["isPlaying"] && !winAttempt(own, own["livesTime"].whole(), call.world)) {
        own.set("isPlaying", false);
        return {};
    }
    growLives(call.record, call.world);
    if (own["isPlaying"] || lives["lives"].whole() < lives["lifeSlots"].whole())
        addLives(call, 1);
    own.set("isPlaying", false);
    return {};
}

/// With the last order of each package that is in there. Who only looks changes nothing: another device may have to
/// report what happened before.
Value get(const PlayerCall& call)
{
    const Value told = call.record.copy();
    tellLives(told, call.world);
    told["lives"].set("orders", told["server"]["livesOrders"]);
    return told["lives"];
}

Value packageOf(const World& world, const Value& id)
{
    for (const Value& package : world.data["SERVER_BUY_LIVES_PACKAGES"].items())
        if (package["id"].isLike(id))
            return package;
    return {};
}

/// The lives come with the answer: there may be no network for another one. The game asks again when it was lost,
/// perhaps after it has bought another package.
Value buy(const PlayerCall& call)
{
    const Value own = call.record["server"], order = call.params["order"];
    const Value package = packageOf(call.world, call.params["package_id"]), user = call.record["userData"];
    const std::string id = package["id"].text();
    if (!own["livesOrders"].isRecord())
        own.set("livesOrders", Value::record({}));
    if (order && own["livesOrders"][id] == order)
        return get(call);
    const int64_t price = amountOf(package["price"]);
    const bool isPrice = !call.params.has("price") || call.params["price"].whole() == price; // that he has read
    if (!package || !isPrice || user["coins"].whole() < price)
        return {};
    change(user, "coins", -price);
    grantLives(call, package["award"]);
    own["livesOrders"].set(id, order);
    return get(call);
}

/// Paid lives are never lost.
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
