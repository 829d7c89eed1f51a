// Packages that are sold for money, sales, and the daily gifts of a subscription.
#include "Feature.h"
#include "codec/Json.h"

#include <algorithm>

namespace {

constexpr int64_t DAY = 86'400;
constexpr int64_t MAX_CLOCK_DIFFERENCE = 60; // seconds by which the clocks of server and device may differ
// Results of an order. For all except `VERIFIED`, the game shows the player a message.
constexpr int64_t VERIFIED = 800, NOT_PAID = 801, NO_SUCH_PACKAGE = 802, OTHER_PLAYERS_ORDER = 803;

void initRecord(const Value& record, const CallContext&)
{
    const Value serverData = record["server"];
    serverData.set("orders", Value::list());
    serverData.set("subscription", Value::record({{"end", 0}, {"nextGift", 0}}));
    serverData.set("specialSale", Value::record());
    serverData.set("progressiveSale", Value::record());
    serverData.set("isBuyer", false);
}

/// Returns how many daily gifts are left. Earlier versions did not store the number, so it is calculated from the time.
int64_t dailyGiftsLeft(const Value& subscription)
{
    const int64_t time = subscription["end"].integer() - subscription["nextGift"].integer();
    return subscription.has("gifts") ? subscription["gifts"].integer() : std::max<int64_t>(0, time + DAY - 1) / DAY;
}

Value subscriptionStatus(const Value& subscription, int64_t now)
{
    const int64_t left = std::max<int64_t>(0, subscription["end"].integer() - now),
                  gifts = dailyGiftsLeft(subscription),
                  wait = std::max<int64_t>(0, subscription["nextGift"].integer() - now);
    return Value::record({{"expire", left}, {"cooldown", gifts > 0 ? wait : left}, {"gifts", gifts}});
}

/// Returns a sale with its remaining seconds in the form that the game receives, or none if it is over.
Value saleStatus(const Value& sale, const CallContext& context)
{
    const int64_t left = sale["end"].integer() - context.callTime;
    return left > 0 ? Value::record({{"saleId", sale["saleId"]}, {"cooldown", left}}) : Value();
}

void fillGameStartResponse(const PlayerCall& call)
{
    const Value serverData = call.record["server"];
    call.record.set("products", call.context.tables["SERVER_PRODUCTS"].isRecord()
                                    ? call.context.tables["SERVER_PRODUCTS"]
                                    : Value::record());
    // tells the game which purchases this record already contains, so that they are not added twice
    call.record.set("orders", serverData["orders"]);
    call.record.set("isBuyer", serverData["isBuyer"]);
    call.record.set("subscription", subscriptionStatus(serverData["subscription"], call.context.callTime));
    call.record["profile"].set("specialSale", saleStatus(serverData["specialSale"], call.context));
    call.record["profile"].set("progressiveSale", saleStatus(serverData["progressiveSale"], call.context));
    if (serverData["lastPackage"]) {
        call.record["userData"].set("lastPackagePurchased", serverData["lastPackage"].integer());
        call.record["profile"].set("pgSale", Value::record({{"lastUserPurchasePackageId", serverData["lastPackage"]}}));
    }
}

// ---- purchases

void deliverPackage(const PlayerCall& call, const Value& package)
{
    const Value serverData = call.record["server"], award = package["award"];
    givePackage(call, award);
    if (const int64_t length = toValidAmount(award["subscription"]); length > 0) {
        const Value subscription = serverData["subscription"];
        const int64_t end = subscription["end"].integer(), now = call.context.callTime;
        // the new subscription continues one that has not ended yet
        const bool isRunning = end > now;
        subscription.set("gifts", (isRunning ? dailyGiftsLeft(subscription) : 0) + length / DAY);
        if (!isRunning)
            subscription.set("nextGift", now);
        subscription.set(
            "end", length + (isRunning ? end : now + toValidAmount(call.context.config()["SUBSCRIPTION_PRESENT"])));
    }
    serverData.set("isBuyer", true);
    serverData.set("lastPackage", package["id"]);
    for (const char* sale : {"specialSale", "progressiveSale"})
        if (serverData[sale]["saleId"].equalsLoosely(package["id"]))
            serverData[sale].set("end", call.context.callTime);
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
Value verifyOrder(const PlayerCall& call)
{
    const Value &params = call.params, orders = call.record["server"]["orders"];
    const Value order = params["orderId"].text(), receipt = Json::read(params["receipt"].view()).value_or(Value()),
                package = call.players.findSoldPackage(params["packageId"].text(), receipt["productId"].text()),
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
            return answer(OTHER_PLAYERS_ORDER);
        orders.add(order);
        deliverPackage(call, package);
    }
    const Value verified = answer(VERIFIED);
    verified.set("award", package["award"]);
    return verified;
}

/// Records a daily gift that the device has already given to the player. The device's clock may be behind, so the gift
/// counts if it is due by the server's time. If the player takes a gift up to four hours late, the next one is not
/// delayed: players who come each day at different hours get one each day.
Value giveDailyGift(const PlayerCall& call)
{
    constexpr int64_t MAX_GIFT_DELAY = 4 * 3600;
    const Value subscription = call.record["server"]["subscription"];
    const int64_t due = subscription["nextGift"].integer(), gifts = dailyGiftsLeft(subscription);
    if (subscription["end"].integer() <= call.context.callTime ||
        due > call.context.arrivalTime + MAX_CLOCK_DIFFERENCE || gifts == 0)
        return {};
    subscription.set("gifts", gifts - 1);
    subscription.set("nextGift", std::max(due, call.context.callTime - MAX_GIFT_DELAY) +
                                     toValidAmount(call.context.config()["SUBSCRIPTION_GIFT_COOLDOWN"]));
    for (const Value& award : call.params["awards"].items())
        giveReward(call, RewardVO::read(award));
    return {};
}

/// Restores a subscription after the server has lost the player's record. The device sends the remaining seconds and
/// the wait for the next gift. One gift is added for each whole day.
Value restoreSubscription(const PlayerCall& call)
{
    const Value subscription = call.record["server"]["subscription"];
    if (subscription["end"].integer() > call.context.callTime)
        return {};
    const int64_t left = toValidAmount(call.params["left"]), wait = std::min(left, toValidAmount(call.params["wait"]));
    subscription.set("end", call.context.callTime + left);
    subscription.set("nextGift", call.context.callTime + wait);
    subscription.set("gifts", (left - wait) / DAY);
    return {};
}

// ---- sales

Value startSpecialSale(const PlayerCall& call)
{
    call.record["server"].set(
        "specialSale", Value::record({{"saleId", call.params["saleId"].text()},
                                      {"end", call.context.callTime +
                                                  toValidAmount(call.context.config()["SPECIAL_SALE_COOLDOWN"])}}));
    return {};
}

Value endSpecialSale(const PlayerCall& call)
{
    call.record["server"].set("specialSale", Value::record());
    return {};
}

Value getProgressiveSale(const PlayerCall& call)
{
    const Value config = call.context.tables["SERVER_PROGRESSIVE_SALE"].copy(),
                sale = call.record["server"]["progressiveSale"];
    if (!config)
        return Value::record({{"statusFlag", false}});
    const int64_t left = sale["end"].integer() - call.context.callTime;
    config.remove("pause");
    config.set("progressiveSaleCooldown", std::max<int64_t>(0, left));
    if (left <= 0 && sale["next"].integer() > call.context.callTime)
        config.set("statusFlag", false);
    return config;
}

Value startProgressiveSale(const PlayerCall& call)
{
    const Value config = call.context.tables["SERVER_PROGRESSIVE_SALE"],
                sale = call.record["server"]["progressiveSale"];
    if (!config || !config["saleId"].equalsLoosely(call.params["saleId"]))
        return {};
    if (sale["next"].integer() <= call.context.callTime) {
        sale.set("saleId", config["saleId"]);
        sale.set("end", call.context.callTime + toValidAmount(config["defaultClientCooldown"]));
        sale.set("next", call.context.callTime + toValidAmount(config["pause"]));
    }
    const int64_t left = sale["end"].integer() - call.context.callTime;
    return left > 0 ? Value(left) : Value();
}

Value endProgressiveSale(const PlayerCall& call)
{
    call.record["server"]["progressiveSale"].set("end", call.context.callTime);
    return {};
}

/// Adds the guest's remaining subscription to the account's, since both were paid. `shared` is the part that the
/// account has already received.
void mergeSubscription(const Value& serverData, const Value& guest, const Value& shared, int64_t now)
{
    const auto timeLeft = [now](const Value& one) { return std::max<int64_t>(0, one["end"].integer() - now); };
    const auto gifts = [&](const Value& one) { return timeLeft(one) > 0 ? dailyGiftsLeft(one) : 0; };
    const int64_t time = timeLeft(serverData) + timeLeft(guest) - timeLeft(shared),
                  left = gifts(serverData) + gifts(guest) - gifts(shared);
    raiseCountTo(serverData, "nextGift", guest["nextGift"].integer());
    serverData.set("gifts", std::max<int64_t>(0, left));
    serverData.set("end", now + std::max<int64_t>(0, time));
}

/// Adds the guest's purchases to the account.
void mergeGuest(const Value& record, const Value& guest, const Value& shared, const CallContext& context)
{
    const Value serverData = record["server"], from = guest["server"];
    for (const Value& order : from["orders"].items())
        if (std::ranges::find(serverData["orders"].items(), order) == serverData["orders"].items().end())
            serverData["orders"].add(order);
    mergeSubscription(serverData["subscription"], from["subscription"], shared["server"]["subscription"],
                      context.callTime);
    for (const char* sale : {"specialSale", "progressiveSale"})
        if (from[sale]["end"].integer() > serverData[sale]["end"].integer())
            serverData.set(sale, from[sale].copy());
    if (from["isBuyer"]) {
        serverData.set("isBuyer", true);
        serverData.set("lastPackage", from["lastPackage"]);
    }
}

const Feature::Registration STORE{{.initRecord = initRecord,
                                   .fillGameStartResponse = fillGameStartResponse,
                                   .mergeGuest = mergeGuest,
                                   .queuedCalls = {{"subscriptionAward", giveDailyGift},
                                                   {"restoreSubscription", restoreSubscription},
                                                   {"enableSpecialSale", startSpecialSale},
                                                   {"disableSpecialSale", endSpecialSale},
                                                   {"disableProgressiveSale", endProgressiveSale}},
                                   .directCalls = {{"verifyPayment", verifyOrder},
                                                   {"verifyInAppPayment", verifyOrder},
                                                   {"getProgressiveSaleConfig", getProgressiveSale},
                                                   {"showProgressiveSale", startProgressiveSale}}}};

} // namespace
