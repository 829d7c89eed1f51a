/*
 * Keeps the ordered products and their buyers as one list in the device's stored data. New orders
 * are appended, and both ways of ending one search back from the newest through the same helper.
 * Changes are flushed at once.
 */
#include "systems/store/PlacedOrders.h"

#include "managers/StorageManager.h"

namespace {

constexpr const char *ORDERS = "orders", *PRODUCT = "product", *BUYER = "buyer";

// The result shares the stored list, so what callers add, remove or set through it reaches the
// storage.
Value orders()
{
    const Value& data = StorageManager::current().data();
    if (!data[ORDERS].isList())
        data.set(ORDERS, Value::list());
    return data[ORDERS];
}

/// Removes the last one for the product, by a certain player or by anybody, and answers whose it was; "" without one.
std::string remove(const std::string& platformId, const std::string& by = "")
{
    const Value all = orders();
    // Goes from the end, so that the newest match is taken: with buyers A, B, A for one product,
    // B's removal takes index 1, while anybody's takes index 2 and answers A.
    for (size_t i = all.size(); i-- > 0;) {
        const std::string buyer = all[i][BUYER].text();
        if (all[i][PRODUCT] != platformId || (!by.empty() && buyer != by))
            continue;
        all.remove(i);
        StorageManager::current().flushData();
        return buyer;
    }
    return "";
}

} // namespace

void PlacedOrders::add(const std::string& platformId)
{
    StorageManager& storage = StorageManager::current();
    orders().add(Value::record({{PRODUCT, platformId}, {BUYER, storage.activeUser()}}));
    storage.flushData();
}

std::string PlacedOrders::end(const std::string& platformId)
{
    const std::string buyer = remove(platformId);
    return buyer.empty() ? StorageManager::current().activeUser() : buyer;
}

bool PlacedOrders::takeBack(const std::string& platformId)
{
    return !remove(platformId, StorageManager::current().activeUser()).empty();
}

void PlacedOrders::move(const std::string& from, const std::string& to)
{
    const Value all = orders();
    for (const Value& order : all.items())
        if (order[BUYER] == from)
            order.set(BUYER, to);
    StorageManager::current().flushData();
}
