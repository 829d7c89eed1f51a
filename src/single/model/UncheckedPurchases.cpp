/*
 * Keeps paid purchases in the "purchases" list of a player's stored record until they are removed.
 * A purchase from the device's store becomes a `PurchaseVO`, and `addAndGetBuyer` files it under
 * the player whom `PlacedOrders` names. Reading and removing concern only the current player, but
 * the search for duplicates covers all players. The code relies on a `Value` being a handle to the
 * stored data: it changes the list in place and then calls `flushData`.
 */
#include "model/UncheckedPurchases.h"

#include "codec/Json.h"
#include "managers/StorageManager.h"
#include "model/PlacedOrders.h"
#include "utils/DeviceUtil.h"

#include <algorithm>

namespace {

constexpr const char* PURCHASES_KEY = "purchases";

// Replaces a missing or unusable entry by an empty list, so that callers can add to the result at
// once.
Value getOrCreatePurchases(const Value& record)
{
    if (!record[PURCHASES_KEY].isList())
        record.set(PURCHASES_KEY, Value::list());
    return record[PURCHASES_KEY];
}

std::optional<size_t> findPurchase(const Value& list, const std::string& transactionId)
{
    for (size_t i = 0; i < list.size(); ++i)
        if (list[i]["transactionId"] == transactionId)
            return i;
    return {};
}

} // namespace

PurchaseVO PurchaseVO::from(const Billing::Purchase& purchase)
{
    PurchaseVO own{.platformId = purchase.productId, .transactionId = purchase.transactionId};
    if (DeviceUtil::getPlatform() == DeviceUtil::IOS_SYSTEM) {
        own.orderId = purchase.transactionId;
        own.receipt = purchase.receipt;
    } else {
        // Text that is not valid JSON gives an empty `Value` here instead of an error.
        own.orderId = Json::read(purchase.message).value_or(Value())["orderId"].text();
        own.receipt = purchase.message;
        own.signature = purchase.signature;
    }
    if (own.orderId.empty()) // a gift has no order id
        own.orderId = purchase.transactionId;
    return own;
}

// Off iOS, the result can't go through `from` again, because `from` reads `message`, which is not
// set here.
Billing::Purchase PurchaseVO::toBillingPurchase() const
{
    return {.productId = platformId, .transactionId = transactionId, .receipt = receipt, .signature = signature};
}

std::vector<PurchaseVO> UncheckedPurchases::all()
{
    return fromValue<std::vector<PurchaseVO>>(StorageManager::current().getUserData()[PURCHASES_KEY]);
}

std::optional<PurchaseVO> UncheckedPurchases::find(const std::string& platformId)
{
    const std::vector<PurchaseVO> purchases = all();
    const auto own = std::ranges::find(purchases, platformId, &PurchaseVO::platformId);
    return own == purchases.end() ? std::nullopt : std::optional(*own);
}

std::string UncheckedPurchases::addAndGetBuyer(const PurchaseVO& purchase)
{
    StorageManager& storage = StorageManager::current();
    const Value users = storage.data()["users"];
    // A transaction that is known under any player returns here, so it is neither stored twice nor
    // looked up again in `PlacedOrders`.
    for (const auto [user, record] : users.members())
        if (findPurchase(record[PURCHASES_KEY], purchase.transactionId))
            return std::string(user);
    const std::string buyer = PlacedOrders::removeOrderAndGetBuyer(purchase.platformId, purchase.transactionId);
    getOrCreatePurchases(storage.getUserData(buyer)).add(toValue(purchase));
    storage.flushData();
    return buyer;
}

bool UncheckedPurchases::remove(const std::string& transactionId)
{
    StorageManager& storage = StorageManager::current();
    const Value own = getOrCreatePurchases(storage.getUserData());
    const auto place = findPurchase(own, transactionId);
    if (!place)
        return false;
    own.remove(*place);
    storage.flushData();
    return true;
}

void UncheckedPurchases::reassignPurchases(const std::string& from, const std::string& to)
{
    StorageManager& storage = StorageManager::current();
    const Value old = getOrCreatePurchases(storage.getUserData(from)),
                own = getOrCreatePurchases(storage.getUserData(to));
    for (const Value& purchase : old.items())
        own.add(purchase);
    // The old list is emptied only after its entries were added to the new one, and `flushData`
    // follows both changes.
    old.clear();
    PlacedOrders::reassignOrders(from, to);
    storage.flushData();
}
