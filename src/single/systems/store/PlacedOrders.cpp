#include "systems/store/PlacedOrders.h"

#include "managers/StorageManager.h"
#include "time/Clock.h"

namespace {

constexpr const char* ORDERED = "ordered"; // products with the time of the device's clock

Value ordersOf(const std::string& user)
{
    const Value record = StorageManager::current().getUserData(user);
    if (!record[ORDERED].isRecord())
        record.set(ORDERED, Value::record());
    return record[ORDERED];
}

void remove(const std::string& user, const std::string& platformId)
{
    ordersOf(user).remove(platformId);
    StorageManager::current().flushData();
}

} // namespace

void PlacedOrders::add(const std::string& platformId)
{
    ordersOf(StorageManager::current().activeUser()).set(platformId, Clock::current().unixTime());
    StorageManager::current().flushData();
}

void PlacedOrders::cancel(const std::string& platformId)
{
    remove(StorageManager::current().activeUser(), platformId);
}

std::string PlacedOrders::fulfil(const std::string& platformId)
{
    StorageManager& storage = StorageManager::current();
    std::string buyer = storage.activeUser();
    int64_t last = 0;
    const Value users = storage.data()["users"];
    for (const auto [user, record] : users.members())
        if (const int64_t time = record[ORDERED][platformId].whole(); time > last) {
            buyer = user;
            last = time;
        }
    remove(buyer, platformId);
    return buyer;
}

void PlacedOrders::move(const std::string& from, const std::string& to)
{
    const Value old = ordersOf(from), own = ordersOf(to);
    for (const auto [platformId, time] : old.members())
        own.set(platformId, time);
    old.clear();
    StorageManager::current().flushData();
}
