#include "systems/store/PlacedOrders.h"

#include "managers/StorageManager.h"
#include "time/Clock.h"

#include <optional>

namespace {

constexpr const char* ORDERED = "ordered";

Value ordersOf(const std::string& user)
{
    const Value record = StorageManager::current().getUserData(user);
    if (!record[ORDERED].isList())
        record.set(ORDERED, Value::list());
    return record[ORDERED];
}

/// The last one for the product.
std::optional<size_t> placeOf(const Value& orders, const std::string& platformId)
{
    for (size_t i = orders.size(); i-- > 0;)
        if (orders[i]["product"] == platformId)
            return i;
    return {};
}

} // namespace

void PlacedOrders::add(const std::string& platformId)
{
    StorageManager& storage = StorageManager::current();
    ordersOf(storage.activeUser()).add(Value::record({{"product", platformId}, {"time", Clock::current().unixTime()}}));
    storage.flushData();
}

std::string PlacedOrders::end(const std::string& platformId)
{
    StorageManager& storage = StorageManager::current();
    std::string buyer = storage.activeUser();
    int64_t last = 0;
    const Value users = storage.data()["users"];
    for (const auto [user, record] : users.members())
        if (const auto place = placeOf(record[ORDERED], platformId)) {
            const int64_t time = record[ORDERED][*place]["time"].whole();
            if (time <= last)
                continue;
            buyer = user;
            last = time;
        }
    if (last > 0)
        ordersOf(buyer).remove(*placeOf(ordersOf(buyer), platformId));
    storage.flushData();
    return buyer;
}

void PlacedOrders::move(const std::string& from, const std::string& to)
{
    const Value old = ordersOf(from), own = ordersOf(to);
    for (const Value& order : old.items())
        own.add(order);
    old.clear();
    StorageManager::current().flushData();
}
