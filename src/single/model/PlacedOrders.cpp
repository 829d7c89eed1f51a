/*
 * Keeps the list of open store orders in the device's storage and writes it out after each change.
 * An order starts as unconfirmed, may get a transaction id in `deferOrder`, and leaves the list
 * when it is answered or found unconfirmed during the cleanup. Changes to the value from
 * `storedOrders` reach the stored list itself, so no function puts the list back.
 */
#include "model/PlacedOrders.h"

#include "managers/StorageManager.h"

#include <optional>

namespace {

constexpr const char *ORDERS_KEY = "orders", *PRODUCT_KEY = "product", *BUYER_KEY = "buyer";
/// `IS_UNCONFIRMED_KEY` is set until the store answers.
constexpr const char *TRANSACTION_KEY = "transaction", *IS_UNCONFIRMED_KEY = "isUnheard";

Value storedOrders()
{
    // Creates the list on first use, or if something else is stored there, so callers can rely on
    // a list.
    const Value& data = StorageManager::current().data();
    if (!data[ORDERS_KEY].isList())
        data.set(ORDERS_KEY, Value::list());
    return data[ORDERS_KEY];
}

/// Finds an order of the player `by`, or of any player if that is empty.
std::optional<size_t> find(const Value& all, const std::string& platformId, const std::string& transactionId,
                           const std::string& by = "")
{
    std::optional<size_t> found;
    for (size_t i = 0; i < all.size(); ++i) {
        const Value order = all[i];
        if (order[PRODUCT_KEY] != platformId || (!by.empty() && order[BUYER_KEY] != by))
            continue;
        // An exact transaction id wins at once. An order that has a different id is never used as
        // a substitute.
        if (order[TRANSACTION_KEY] && order[TRANSACTION_KEY] == transactionId)
            return i;
        // Each unconfirmed order replaces the previous find, a confirmed one is taken only as the
        // first. Confirmed, unconfirmed, unconfirmed gives index 2; three confirmed ones give 0.
        if (!order[TRANSACTION_KEY] && (order[IS_UNCONFIRMED_KEY] || !found))
            found = i;
    }
    return found;
}

/// Returns the player who has placed the order; "" if there is none.
std::string remove(const std::string& platformId, const std::string& transactionId, const std::string& by = "")
{
    const Value all = storedOrders();
    const auto place = find(all, platformId, transactionId, by);
    if (!place)
        return "";
    // Read before the removal, after which the index no longer refers to this order.
    const std::string buyer = all[*place][BUYER_KEY].text();
    all.remove(*place);
    StorageManager::current().flushData();
    return buyer;
}

} // namespace

void PlacedOrders::add(const std::string& platformId)
{
    StorageManager& storage = StorageManager::current();
    storedOrders().add(
        Value::record({{PRODUCT_KEY, platformId}, {BUYER_KEY, storage.activeUser()}, {IS_UNCONFIRMED_KEY, true}}));
    storage.flushData();
}

void PlacedOrders::deferOrder(const std::string& platformId, const std::string& transactionId)
{
    const Value all = storedOrders();
    const auto place = find(all, platformId, transactionId);
    if (!place)
        return;
    // Without the flag, the order survives `removeUnconfirmedOrders` and can wait for its
    // approval.
    all[*place].remove(IS_UNCONFIRMED_KEY);
    all[*place].set(TRANSACTION_KEY, transactionId);
    StorageManager::current().flushData();
}

std::string PlacedOrders::removeOrderAndGetBuyer(const std::string& platformId, const std::string& transactionId)
{
    const std::string buyer = remove(platformId, transactionId);
    return buyer.empty() ? StorageManager::current().activeUser() : buyer;
}

bool PlacedOrders::removeOwnOrder(const std::string& platformId)
{
    return !remove(platformId, "", StorageManager::current().activeUser()).empty();
}

void PlacedOrders::removeUnconfirmedOrders()
{
    const Value all = storedOrders();
    // Runs backwards, so that a removal doesn't shift the orders still to be checked. An empty
    // list ends the loop at once.
    for (size_t i = all.size(); i-- > 0;)
        if (all[i][IS_UNCONFIRMED_KEY])
            all.remove(i);
    StorageManager::current().flushData();
}

void PlacedOrders::reassignOrders(const std::string& from, const std::string& to)
{
    const Value all = storedOrders();
    for (const Value& order : all.items())
        if (order[BUYER_KEY] == from)
            order.set(BUYER_KEY, to);
    StorageManager::current().flushData();
}
