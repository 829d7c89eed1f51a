// Packages that are sold for money, sales, and the daily gifts of a subscription.
#include "Theme.h"
#include "codec/Json.h"

#include <algorithm>

namespace {

constexpr int64_t DAY = 86'400;
constexpr int64_t CLOCKS_DIFFER = 60; // seconds by which the clocks of server and device may differ
// Results of an order. The game shows the player a message for the bad ones.
constexpr int64_t VERIFIED = 800, NOT_PAID = 801, NO_SUCH_PACKAGE = 802, TAKEN = 803;

void make(const Value& record, const World&)
{
    const Value serverData = record["server"];
    serverData.set("orders", Value::list());
    serverData.set("subscription", Value::record({{"end", 0}, {"nextGift", 0}}));
    serverData.set("specialSale", Value::record());
    serverData.set("progressiveSale", Value::record());
    serverData.set("isBuyer", false);
}

/// Returns how many daily gifts are left. Earlier versions did not store the number, so it is calculated from the time.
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

/// Returns a sale with its remaining seconds in the form that the game receives, or none if it is over.
Value saleOf(const Value& sale, const World& context)
{
    const int64_t left = sale["end"].whole() - context.now;
    return left > 0 ? Value::record({{"saleId", sale["saleId"]}, {"cooldown", left}}) : Value();
}

void tell(const PlayerCall& call)
{
    const Value serverData = call.record["server"];
    call.record.set("products", call.world.data["SERVER_PRODUCTS"].isRecord() ? call.world.data["SERVER_PRODUCTS"]
                                                                              : Value::record());
    // orders that have been delivered into this record
    call.record.set("orders", serverData["orders"]);
    call.record.set("isBuyer", serverData["isBuyer"]);
    call.record.set("subscription", tellSubscription(serverData["subscription"], call.world.now));
    call.record["profile"].set("specialSale", saleOf(serverData["specialSale"], call.world));
    call.record["profile"].set("progressiveSale", saleOf(serverData["progressiveSale"], call.world));
    if (serverData["lastPackage"]) {
        call.record["userData"].set("lastPackagePurchased", serverData["lastPackage"].whole());
        call.record["profile"].set("pgSale", Value::record({{"lastUserPurchasePackageId", serverData["lastPackage"]}}));
    }
}

// ---- purchases

void deliver(const PlayerCall& call, const Value& package)
{
    const Value serverData = call.record["server"], award = package["award"];
    const Value goods = award.copy();
    goods.remove("lives");
    credit(call, goods);
    grantLives(call, award);
    if (const int64_t length = amountOf(award["subscription"]); length > 0) {
        const Value subscription = serverData["subscription"];
        const int64_t end = subscription["end"].whole(), now = call.world.now;
        // if so, the new time is added to its end
        const bool isRunning = end > now;
        subscription.set("gifts", (isRunning ? giftsLeft(subscription) : 0) + length / DAY);
        if (!isRunning)
            subscription.set("nextGift", now);
        subscription.set("end",
                         length + (isRunning ? end : now + amountOf(call.world.config()["SUBSCRIPTION_PRESENT"])));
    }
    serverData.set("isBuyer", true);
    serverData.set("lastPackage", package["id"]);
    for (const char* sale : {"specialSale", "progressiveSale"})
        if (serverData[sale]["saleId"].isLike(package["id"]))
            serverData[sale].set("end", call.world.now);
}

/// Returns whether the order was paid. Only knows orders of the simulated store, which have a known prefix. A real
/// store would have to be asked.
bool isPaid(const Value& params, const Value& receipt, const Value& package)
{
    return params["orderId"].view().starts_with("stand-in-") && receipt["orderId"] == params["orderId"] &&
           receipt["productId"] == package["platformId"];
}

/// Checks an order and delivers it, only once even if the game repeats the call. For a package that is no longer sold
/// the game may only know the receipt, so the package is also found by its product id.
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

/// Records a daily gift that the device has already given to the player. The device's clock may be late, so the gift
/// counts if it is due by the server's time. If the player takes a gift up to four hours late, the next one is not
/// delayed: players who come each day at different hours get one each day.
Value giveDailyGift(const PlayerCall& call)
{
    constexpr int64_t LATE = 4 * 3600;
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

/// Restores a subscription after the server has lost the player's record. The device sends the remaining seconds and
/// the wait for the next gift. One gift is added for each whole day.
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

/// Adds the guest's remaining subscription to the account's, since both were paid. `shared` is the part that the
/// account has already received.
void addSubscription(const Value& serverData, const Value& guest, const Value& shared, int64_t now)
{
    const auto timeLeft = [now](const Value& one) { return std::max<int64_t>(0, one["end"].whole() - now); };
    const auto gifts = [&](const Value& one) { return timeLeft(one) > 0 ? giftsLeft(one) : 0; };
    const int64_t time = timeLeft(serverData) + timeLeft(guest) - timeLeft(shared),
                  left = gifts(serverData) + gifts(guest) - gifts(shared);
    raise(serverData, "nextGift", guest["nextGift"].whole());
    serverData.set("gifts", std::max<int64_t>(0, left));
    serverData.set("end", now + std::max<int64_t>(0, time));
}

/// Adds the guest's purchases to the account.
void merge(const Value& record, const Value& guest, const Value& shared, const World& context)
{
    const Value serverData = record["server"], from = guest["server"];
    for (const Value& order : from["orders"].items())
        if (std::ranges::find(serverData["orders"].items(), order) == serverData["orders"].items().end())
            serverData["orders"].add(order);
    addSubscription(serverData["subscription"], from["subscription"], shared["server"]["subscription"], context.now);
    for (const char* sale : {"specialSale", "progressiveSale"})
        if (from[sale]["end"].whole() > serverData[sale]["end"].whole())
            serverData.set(sale, from[sale].copy());
    if (from["isBuyer"]) {
        serverData.set("isBuyer", true);
        serverData.set("lastPackage", from["lastPackage"]);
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
