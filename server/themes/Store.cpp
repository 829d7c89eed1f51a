// What is sold for money, the offers that run out, and the daily gifts of a subscription.
#include "Theme.h"
#include "codec/Json.h"

#include <algorithm>

namespace {

constexpr int64_t DAY = 86'400;
constexpr int64_t CLOCKS_DIFFER = 60; // seconds, at most
// What the game is told of an order, and tells the player when it is bad.
constexpr int64_t VERIFIED = 800, NOT_PAID = 801, NO_SUCH_PACKAGE = 802, TAKEN = 803;

void make(const Value& record, const World&)
{
    const Value own = record["server"];
    own.set("orders", Value::list());
    own.set("subscription", Value::record({{"end", 0}, {"nextGift", 0}}));
    own.set("specialSale", Value::record());
    own.set("progressiveSale", Value::record());
    own.set("isBuyer", false);
}

/// One for each day that was paid for. Earlier versions counted days alone.
int64_t giftsLeft(const Value& subscription)
{
    const int64_t time = subscription["end"].whole() - subscription["nextGift"].whole();
    return subscription.has("gifts") ? subscription["gifts"].whole() : std::max<int64_t>(0, time + DAY - 1) / DAY;
}

Value tellSubscription(const Value& subscription, int64_t now)
{
    const int64_t left = std::max<int64_t>(0, subscription["end"].whole() - now), gifts = giftsLeft(subscription),
                  wait = std::max<int64_t>(0, subscription["nextGift"].whole() - now);
    return Value::record({{"expire", left}, {"cooldown", gifts > 0 ? wait : left}, {"gifts", gifts}});
}

/// A sale as the game knows it, with the seconds that are left; none when it is over.
Value saleOf(const Value& sale, const World& world)
{
    const int64_t left = sale["end"].whole() - world.now;
    return left > 0 ? Value::record({{"saleId", sale["saleId"]}, {"cooldown", left}}) : Value();
}

void tell(const PlayerCall& call)
{
    const Value own = call.record["server"];
    call.record.set("products", call.world.data["SERVER_PRODUCTS"].isRecord() ? call.world.data["SERVER_PRODUCTS"]
                                                                              : Value::record());
    call.record.set("orders", own["orders"]); // that the record includes
    call.record.set("isBuyer", own["isBuyer"]);
    call.record.set("subscription", tellSubscription(own["subscription"], call.world.now));
    call.record["profile"].set("specialSale", saleOf(own["specialSale"], call.world));
    call.record["profile"].set("progressiveSale", saleOf(own["progressiveSale"], call.world));
    if (own["lastPackage"]) {
        call.record["userData"].set("lastPackagePurchased", own["lastPackage"].whole());
        call.record["profile"].set("pgSale", Value::record({{"lastUserPurchasePackageId", own["lastPackage"]}}));
    }
}

// ---- what was paid for

void deliver(const PlayerCall& call, const Value& package)
{
    const Value own = call.record["server"], award = package["award"];
    const Value goods = award.copy();
    goods.remove("lives");
    credit(call, goods);
    grantLives(call, award);
    if (const int64_t length = amountOf(award["subscription"]); length > 0) {
        const Value subscription = own["subscription"];
        const int64_t end = subscription["end"].whole(), now = call.world.now;
        const bool isRunning = end > now; // then it goes on
        subscription.set("gifts", (isRunning ? giftsLeft(subscription) : 0) + length / DAY);
        if (!isRunning)
            subscription.set("nextGift", now);
        subscription.set("end",
                         length + (isRunning ? end : now + amountOf(call.world.config()["SUBSCRIPTION_PRESENT"])));
    }
    own.set("isBuyer", true);
    own.set("lastPackage", package["id"]);
    for (const char* sale : {"specialSale", "progressiveSale"})
        if (own[sale]["saleId"].isLike(package["id"]))
            own[sale].set("end", call.world.now);
}

/// The stand-in store's orders are known by their name; a real one would be asked.
bool isPaid(const Value& params, const Value& receipt, const Value& package)
{
    return params["orderId"].view().starts_with("stand-in-") && receipt["orderId"] == params["orderId"] &&
           receipt["productId"] == package["platformId"];
}

/// Each order is delivered once, however often the game asks about it. What is no longer sold, the game may know by the
/// receipt alone.
Value verify(const PlayerCall& call)
{
    const Value &params = call.params, orders = call.record["server"]["orders"];
    const Value order = params["orderId"].text(), receipt = Json::read(params["receipt"].view()).value_or(Value()),
                package = call.players.findSold(params["packageId"].text(), receipt["productId"].text()),
                packageId = (package.isNone() ? params["packageId"] : package["id"]).text();
    const auto answer = [&](int64_t status) {
        return Value::record({{"transactionStatus", status}, {"packageId", packageId}, {"orderId", order}});
    };
    if (package.isNone())
        return answer(NO_SUCH_PACKAGE);
    if (!isPaid(params, receipt, package))
        return answer(NOT_PAID);
    if (std::ranges::find(orders.items(), order) == orders.items().end()) {
        if (!call.players.claimOrder(order.text(), call.user))
            return answer(TAKEN);
        orders.add(order);
        deliver(call, package);
    }
    const Value verified = answer(VERIFIED);
    verified.set("award", package["award"]);
    return verified;
}

/// The device has given it already, perhaps by a clock that is behind: it is due if it is by now. One that is taken a
/// few hours late holds up the next one no longer: who comes each day, at whatever hour, has paid for one each day.
Value giveDailyGift(const PlayerCall& call)
{
    constexpr int64_t LATE = 4 * 3600; // seconds
    const Value subscription = call.record["server"]["subscription"];
    const int64_t due = subscription["nextGift"].whole(), gifts = giftsLeft(subscription);
    if (subscription["end"].whole() <= call.world.now || due > call.world.heard + CLOCKS_DIFFER || gifts == 0)
        return {};
    subscription.set("gifts", gifts - 1);
    subscription.set("nextGift", std::max(due, call.world.now - LATE) +
                                     amountOf(call.world.config()["SUBSCRIPTION_GIFT_COOLDOWN"]));
    for (const Value& award : call.params["awards"].items())
        credit(call, award);
    return {};
}

/// Of a player who was lost here: his device tells how long it runs, with a gift for each whole day.
Value restoreSubscription(const PlayerCall& call)
{
    const Value subscription = call.record["server"]["subscription"];
    if (subscription["end"].whole() > call.world.now)
        return {};
    const int64_t left = amountOf(call.params["left"]), wait = std::min(left, amountOf(call.params["wait"]));
    subscription.set("end", call.world.now + left);
    subscription.set("nextGift", call.world.now + wait);
    subscription.set("gifts", (left - wait) / DAY);
    return {};
}

// ---- sales

Value startSpecialSale(const PlayerCall& call)
{
    call.record["server"].set(
        "specialSale",
        Value::record({{"saleId", call.params["saleId"].text()},
                       {"end", call.world.now + amountOf(call.world.config()["SPECIAL_SALE_COOLDOWN"])}}));
    return {};
}

Value endSpecialSale(const PlayerCall& call)
{
    call.record["server"].set("specialSale", Value::record());
    return {};
}

Value tellProgressiveSale(const PlayerCall& call)
{
    const Value config = call.world.data["SERVER_PROGRESSIVE_SALE"].copy(),
                sale = call.record["server"]["progressiveSale"];
    if (!config)
        return Value::record({{"statusFlag", false}});
    const int64_t left = sale["end"].whole() - call.world.now;
    config.remove("pause");
    config.set("progressiveSaleCooldown", std::max<int64_t>(0, left));
    if (left <= 0 && sale["next"].whole() > call.world.now)
        config.set("statusFlag", false);
    return config;
}

Value startProgressiveSale(const PlayerCall& call)
{
    const Value config = call.world.data["SERVER_PROGRESSIVE_SALE"], sale = call.record["server"]["progressiveSale"];
    if (!config || !config["saleId"].isLike(call.params["saleId"]))
        return {};
    if (sale["next"].whole() <= call.world.now) {
        sale.set("saleId", config["saleId"]);
        sale.set("end", call.world.now + amountOf(config["defaultClientCooldown"]));
        sale.set("next", call.world.now + amountOf(config["pause"]));
    }
    const int64_t left = sale["end"].whole() - call.world.now;
    return left > 0 ? Value(left) : Value();
}

Value endProgressiveSale(const PlayerCall& call)
{
    call.record["server"]["progressiveSale"].set("end", call.world.now);
    return {};
}

/// Somebody has paid for both. What is `shared` is there already.
void addSubscription(const Value& own, const Value& guest, const Value& shared, int64_t now)
{
    const auto timeLeft = [now](const Value& one) { return std::max<int64_t>(0, one["end"].whole() - now); };
    const auto gifts = [&](const Value& one) { return timeLeft(one) > 0 ? giftsLeft(one) : 0; };
    const int64_t time = timeLeft(own) + timeLeft(guest) - timeLeft(shared),
                  left = gifts(own) + gifts(guest) - gifts(shared);
    raise(own, "nextGift", guest["nextGift"].whole());
    own.set("gifts", std::max<int64_t>(0, left));
    own.set("end", now + std::max<int64_t>(0, time));
}

/// Nothing that was paid for is lost.
void merge(const Value& record, const Value& guest, const Value& shared, const World& world)
{
    const Value own = record["server"], from = guest["server"];
    for (const Value& order : from["orders"].items())
        if (std::ranges::find(own["orders"].items(), order) == own["orders"].items().end())
            own["orders"].add(order);
    addSubscription(own["subscription"], from["subscription"], shared["server"]["subscription"], world.now);
    for (const char* sale : {"specialSale", "progressiveSale"})
        if (from[sale]["end"].whole() > own[sale]["end"].whole())
            own.set(sale, from[sale].copy());
    if (from["isBuyer"]) {
        own.set("isBuyer", true);
        own.set("lastPackage", from["lastPackage"]);
    }
}

const Theme::Registered STORE{{.make = make,
                               .tell = tell,
                               .merge = merge,
                               .reports = {{"subscriptionAward", giveDailyGift},
                                           {"restoreSubscription", restoreSubscription},
                                           {"enableSpecialSale", startSpecialSale},
                                           {"disableSpecialSale", endSpecialSale},
                                           {"disableProgressiveSale", endProgressiveSale}},
                               .questions = {{"verifyPayment", verify},
                                             {"verifyInAppPayment", verify},
                                             {"getProgressiveSaleConfig", tellProgressiveSale},
                                             {"showProgressiveSale", startProgressiveSale}}}};

} // namespace
