#include "model/ItemsModel.h"

#include "controller/CallsMap.h"
#include "controller/Wiring.h"
#include "events/ItemsEvent.h"
#include "managers/StorageManager.h"
#include "model/LevelsModel.h"

#include <algorithm>

static const Wiring::Tables tables{[](const Value& data) { ItemsModel::current().loadItems(data["ITEMS"]); }};
static const Wiring::Player player{Wiring::BELONGINGS,
                                   [](const Value& answer) {
                                       ItemsModel::current().loadUserItems(
                                           answer["items"].isNone() ? answer["profile"]["items"] : answer["items"]);
                                   },
                                   [](const Value& stored) { ItemsModel::current().loadUserItems(stored["items"]); }};

void ItemsModel::loadItems(const Value& rows)
{
    constexpr int NUMBERED_ITEMS = 183;
    _items.clear();
    for (const Value& row : rows.items())
        _items.push_back({.name = row[0].text(), .cost = static_cast<int>(row[1].whole()), .currency = row[2].text()});
    for (int i = 1; i <= NUMBERED_ITEMS; ++i)
        if (const std::string name = "item" + std::to_string(i); !getItem(name))
            _items.push_back({.name = name, .currency = "coins"});
}

void ItemsModel::loadUserItems(const Value& items)
{
    if (items.isNone() || _items.empty())
        return;
    for (const Value& entry : items.items())
        for (ItemVO& item : _items)
            if (entry["name"] == item.name)
                readFields(item, entry);
    store();
    _dispatcher.send(ItemsEvent::ITEMS_DATA_CHANGE);
}

void ItemsModel::store() const
{
    StorageManager& storage = StorageManager::current();
    storage.getUserData().set("items", toValue(_items));
    storage.flushData();
}

const ItemVO* ItemsModel::addItemLocally(const std::string& name, int amount, const std::string& info)
{
    const auto item = std::ranges::find(_items, name, &ItemVO::name);
    if (item == _items.end())
        return nullptr;
    item->lastAmount = amount;
    item->amount += amount;
    if (!info.empty() && !hasGotByString(name, info))
        item->info += info + ",";
    store();
    _dispatcher.send(ItemsEvent::ITEMS_DATA_CHANGE);
    return &*item;
}

void ItemsModel::addItem(const std::string& name, int amount, const std::string& info)
{
    const ItemVO* item = addItemLocally(name, amount, info);
    if (!item)
        return;
    CallsMap::current().addItem(name, amount, item->info);
    _lastCollected.push_back(name);
}

const ItemVO* ItemsModel::getItem(const std::string& name) const
{
    const auto item = std::ranges::find(_items, name, &ItemVO::name);
    return item == _items.end() ? nullptr : &*item;
}

int ItemsModel::getAmount(const std::string& name) const
{
    const ItemVO* item = getItem(name);
    return item ? item->amount : 0;
}

bool ItemsModel::hasGotForLevel(const std::string& name, int levelNo) const
{
    return hasGotByString(name, std::to_string(levelNo));
}

int ItemsModel::collectedAmountForLevel(int levelNo) const
{
    const LevelVO* level = LevelsModel::current().getLevel(levelNo);
    return !level ? 0 : static_cast<int>(std::ranges::count_if(level->items, [&](const std::vector<Value>& item) {
        return !item.empty() && hasGotForLevel(item.front().text(), levelNo);
    }));
}

bool ItemsModel::hasGotByString(const std::string& name, const std::string& entry) const
{
    const ItemVO* item = getItem(name);
    return item && ("," + item->info).find("," + entry + ",") != std::string::npos;
}
