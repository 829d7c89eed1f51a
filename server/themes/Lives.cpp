// Lives: spent, given back, bought, and growing again until all slots are full. For some time they may cost nothing.
#include "Theme.h"

#include <algorithm>

void growLives(const Value& record, const World& world)
{
    const Value lives = record["lives"], own = record["server"];
    const double secondsForOne = world.config()["FREE_LIFE_TIME"].number();
    const int64_t passed = std::max<int64_t>(0, world.now - own["livesTime"].whole());
    const int64_t unlimited = std::min(passed, lives["freeLives"].whole());
    lives.set("freeLives", lives["freeLives"].whole() - unlimited);
    const double slots = lives["lifeSlots"].number(), had = lives["lives"].number();
    if (had < slots && secondsForOne > 0)
        lives.set("lives", std::min(slots, had + static_cast<double>(passed - unlimited) / secondsForOne));
    own.set("livesTime", world.now);
}

void addLives(const PlayerCall& call, double count)
{
    growLives(call.record, call.world);
    const Value lives = call.record["lives"];
    lives.set("lives", std::clamp(lives["lives"].number() + count, 0., static_cast<double>(MOST)));
}

void addUnlimitedLives(const PlayerCall& call, int64_t seconds)
{
    growLives(call.record, call.world);
    change(call.record["lives"], "freeLives", seconds);
}

void grantLives(const PlayerCall& call, const Value& award)
{
    constexpr int64_t HOUR = 3600, DAY = 24 * HOUR;
    static const std::map<std::string_view, int64_t> UNITS{
        {"sec", 1}, {"minutes", 60}, {"hour", HOUR}, {"day", DAY}, {"week", 7 * DAY}};
    const Value kind = award["lives"], lives = call.record["lives"];
    if (kind == "slot")
        change(lives, "lifeSlots", amountOf(award["interval"]));
    else if (kind == "refil")
        lives.set("lives", std::max(lives["lives"].number(), lives["lifeSlots"].number()));
    else if (const auto unit = UNITS.find(kind.view()); unit != UNITS.end())
        addUnlimitedLives(call, std::min(unit->second * amountOf(award["interval"]), MOST));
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

void tell(const PlayerCall& call)
{
    growLives(call.record, call.world);
    call.record.set("buyLivesPackages", call.world.data["SERVER_BUY_LIVES_PACKAGES"]);
}

/// An attempt begins. It costs nothing while lives are unlimited, and no part of a life is spent.
Value remove(const PlayerCall& call)
{
    growLives(call.record, call.world);
    call.record["server"].set("isPlaying", true);
    const Value lives = call.record["lives"];
    if (lives["freeLives"].whole() == 0 && lives["lives"].number() >= 1)
        lives.set("lives", lives["lives"].number() - 1);
    return {};
}

/// A victory gives a life back, however many there are. Others fill the slots: who buys all lives at once sends one for
/// each slot.
Value add(const PlayerCall& call)
{
    growLives(call.record, call.world);
    const Value lives = call.record["lives"], own = call.record["server"];
    if (own["isPlaying"] || lives["lives"].whole() < lives["lifeSlots"].whole())
        addLives(call, 1);
    own.set("isPlaying", false);
    return {};
}

/// With the last order of each package that is in there.
Value get(const PlayerCall& call)
{
    growLives(call.record, call.world);
    const Value lives = call.record["lives"].copy();
    lives.set("orders", call.record["server"]["livesOrders"]);
    return lives;
}

Value packageOf(const World& world, const Value& id)
{
    for (const Value& package : world.data["SERVER_BUY_LIVES_PACKAGES"].items())
        if (package["id"].isLike(id))
            return package;
    return {};
}

/// The game asks again when the answer was lost, perhaps after it has bought another package.
Value buy(const PlayerCall& call)
{
    const Value own = call.record["server"], order = call.params["order"];
    const Value package = packageOf(call.world, call.params["package_id"]), user = call.record["userData"];
    const std::string id = package["id"].text();
    if (!own["livesOrders"].isRecord())
        own.set("livesOrders", Value::record({}));
    if (order && own["livesOrders"][id] == order)
        return true;
    const int64_t price = amountOf(package["price"]);
    if (!package || user["coins"].whole() < price)
        return {};
    change(user, "coins", -price);
    grantLives(call, package["award"]);
    own["livesOrders"].set(id, order);
    return true;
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
