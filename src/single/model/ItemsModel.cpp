/*
 * Counts the items that the player owns and notes in each item's `info`, a text of entries that
 * each end with a comma, where it was got. The game data has to be read before the player's items,
 * because amounts are filled into items that exist already. The ways to add or remove an item
 * differ in whether they store the change, announce it and tell the server. The questions about
 * levels and zones at the end are answered from the amounts and the `info` entries.
 */
#include "model/ItemsModel.h"

#include "events/ItemsEvent.h"
#include "managers/StorageManager.h"
#include "model/LevelsModel.h"
#include "model/StoredAmounts.h"
#include "model/UserModel.h"
#include "model/WorldPlan.h"
#include "services/CallsMap.h"
#include "services/DataReaders.h"
#include "services/StatsController.h"
#include "time/Clock.h"
#include "utils/LogUtil.h"
#include "utils/MathUtil.h"

#include <algorithm>

static const DataReaders::TablesReader tablesReader{
    [](const Value& data) { ItemsModel::current().loadItems(data["ITEMS"]); }};
static const DataReaders::PlayerReader playerReader{
    DataReaders::POSSESSIONS,
    [](const Value& answer) {
        // The server's answer can hold the items at its top or inside the profile; the top is
        // preferred.
        ItemsModel::current().loadUserItems(answer["items"].isNone() ? answer["profile"]["items"] : answer["items"]);
    },
    [](const Value& stored) { ItemsModel::current().loadUserItems(StoredAmounts::read(stored["items"])); }};

ItemsModel::ItemsModel(EventSender& dispatcher) : _dispatcher(dispatcher) {}

void ItemsModel::loadItems(const Value& rows)
{
    constexpr int ITEMS_PER_ZONE = 3;
    // If the last level lay in zone 10, this would give 30 items, "item1" to "item30".
    constexpr int NUMBERED_ITEM_COUNT = ITEMS_PER_ZONE * WorldPlan::zoneOf(WorldPlan::ALL_WORLDS.back().lastLevel);
    _items.clear();
    _indexByName.clear();
    const auto add = [this](ItemVO item) {
        // The size before `push_back` is the position of the new item. Positions stay right when
        // the vector grows and moves its items, which pointers would not.
        _indexByName.emplace(item.name, _items.size());
        _items.push_back(std::move(item));
    };
    for (const Value& row : rows.items())
        add({.name = row[0].text(), .cost = static_cast<int>(row[1].integer()), .currency = row[2].text()});
    // Runs after the table's rows, so a row for a numbered item takes precedence and only missing
    // ones are added.
    for (int i = 1; i <= NUMBERED_ITEM_COUNT; ++i)
        if (const std::string name = "item" + std::to_string(i); !getItem(name))
            add({.name = name, .currency = "coins"});
}

void ItemsModel::loadUserItems(const Value& items)
{
    // Without game data no item could be found, and `store` below would replace the saved items by
    // an empty list.
    if (items.isNone() || _items.empty())
        return;
    // Names that the game data lacks are skipped, and items that the list does not name keep their
    // amounts.
    for (const Value& entry : items.items())
        if (ItemVO* item = find(entry["name"].text()))
            readFields(*item, entry);
    store();
}

void ItemsModel::store() const
{
    StorageManager& storage = StorageManager::current();
    storage.getUserData().set("items", StoredAmounts::write(_items));
    storage.flushData();
}

const ItemVO* ItemsModel::addItemWithoutStoring(const std::string& name, int amount, const std::string& info)
{
    ItemVO* item = find(name);
    if (!item) {
        LogUtil::log("There is no item " + name);
        return nullptr;
    }
    item->lastAmount = amount;
    item->amount = MathUtil::addWithoutOverflow(item->amount, amount);
    // With `info` "12,", adding "15" gives "12,15,". Adding "12" again raises the amount but
    // leaves the text as it is.
    if (!info.empty() && !hasGotByString(name, info))
        item->info += info + ",";
    return item;
}

void ItemsModel::storeAndNotify()
{
    store();
    _dispatcher.send(ItemsEvent::ITEMS_DATA_CHANGE);
}

const ItemVO* ItemsModel::addItemWithoutServerCall(const std::string& name, int amount, const std::string& info)
{
    const ItemVO* item = addItemWithoutStoring(name, amount, info);
    if (item)
        storeAndNotify();
    return item;
}

void ItemsModel::addItem(const std::string& name, int amount, const std::string& info)
{
    const ItemVO* item = addItemWithoutServerCall(name, amount, info);
    if (!item)
        return;
    // The server gets the amount just added, but the whole `info` text with all earlier entries.
    CallsMap::current().addItem(name, amount, item->info);
    _lastCollectedItems.push_back(name);
}

void ItemsModel::removeItem(const std::string& name)
{
    ItemVO* item = find(name);
    if (!item)
        return LogUtil::log("There is no item " + name);
    item->amount = 0;
    // Without its entries, the item no longer counts as got in any level.
    item->info.clear();
    storeAndNotify();
    CallsMap::current().removeItem({name});
}

void ItemsModel::removeItemWithoutServerCall(const std::string& name, const std::string& info)
{
    if (!hasGotByString(name, info))
        return;
    // `find` can't return nullptr here, because `hasGotByString` is false for an unknown item.
    ItemVO& item = *find(name);
    // The comma in front lets the search match whole entries only. To take "2" from "12,2,", ",2,"
    // is found at 3 in ",12,2,"; that is where "2" starts in the text without the added comma, so
    // erasing two characters there leaves "12,".
    const std::string all = "," + item.info;
    item.info = all.substr(1).erase(all.find("," + info + ","), info.size() + 1);
    item.amount = std::max(0, item.amount - 1);
    storeAndNotify();
}

bool ItemsModel::buyItem(const std::string& name, const std::string& info, int amount,
                         const std::function<void()>& onBought)
{
    const ItemVO* item = getItem(name);
    if (!item) {
        LogUtil::log("There is no item " + name);
        return false;
    }
    if (name == INFINITY_TIME && hasGotByString(name, info)) // bought on another device meanwhile
        return true;
    const int price = item->cost * amount;
    if (!UserModel::current().pay(price, item->currency)) {
        // The purchase starts again from the top once the coins are there, so everything is
        // checked anew. The callback holds copies, since the caller's arguments may be gone by
        // then. The caller gets false for now and learns of a later success through `onBought`.
        UserModel::waitForCoins({name, price, item->currency}, [=, this] { buyItem(name, info, amount, onBought); });
        return false;
    }
    // The server counts two items with the same `info` only once, because two devices may report the same item. A
    // bought item has to count in any case, so its `info` is made unique.
    const bool isKnown = !info.empty() && hasGotByString(name, info);
    // A second "12" is added as "12+1700000000", for example, while the plain "12" stays in the
    // text. `isKnown` has to be found out before this call, which adds the entry itself.
    addItem(name, amount, isKnown ? info + "+" + std::to_string(Clock::current().unixTime()) : info);
    StatsController& reports = StatsController::current();
    if (name == INFINITY_TIME)
        reports.helperStat({.helper = name, .cost = item->cost, .amount = amount});
    else
        reports.itemTransactionStat(name, price, amount);
    if (onBought)
        onBought();
    return true;
}

void ItemsModel::awardMapPrize(const std::map<std::string, int>& items)
{
    // Prizes get no `info` entry, so they raise the amount without counting for a level. The
    // server is not told here, and everything is stored once after the loop.
    for (const auto& [name, amount] : items)
        if (ItemVO* item = find(name))
            item->amount = MathUtil::addWithoutOverflow(item->amount, amount);
        else
            LogUtil::log("There is no item " + name);
    storeAndNotify();
}

ItemVO* ItemsModel::find(const std::string& name)
{
    const auto place = _indexByName.find(name);
    // The pointer is valid until `loadItems` fills the vector again.
    return place == _indexByName.end() ? nullptr : &_items[place->second];
}

const ItemVO* ItemsModel::getItem(const std::string& name) const
{
    // The cast only lets both versions share one lookup, which changes nothing.
    return const_cast<ItemsModel*>(this)->find(name);
}

int ItemsModel::getAmount(const std::string& name) const
{
    const ItemVO* item = getItem(name);
    return item ? item->amount : 0;
}

bool ItemsModel::canAfford(const std::string& name) const
{
    const ItemVO* item = getItem(name);
    // One owned piece is enough; otherwise the balance must cover the price of a single piece.
    return item && (item->amount > 0 || item->cost <= UserModel::current().balance(item->currency));
}

bool ItemsModel::hasGotForLevel(const std::string& name, int levelNo) const
{
    return hasGotByString(name, std::to_string(levelNo));
}

bool ItemsModel::hasGotByString(const std::string& name, const std::string& entry) const
{
    const ItemVO* item = getItem(name);
    return item && item->wasCollectedAt(entry);
}

namespace {

std::vector<std::string> itemNamesOf(const LevelVO* level)
{
    return level ? level->itemNames() : std::vector<std::string>();
}

} // namespace

std::vector<std::string> ItemsModel::collectedItemForLevel(int levelNo) const
{
    std::vector<std::string> names = itemNamesOf(LevelsModel::current().getLevel(levelNo));
    std::erase_if(names, [&](const std::string& name) { return !hasGotForLevel(name, levelNo); });
    return names;
}

bool ItemsModel::isAnyItemCollected(int levelNo) const
{
    // A level that does not exist counts as collected.
    return !LevelsModel::current().getLevel(levelNo) || collectedAmountForLevel(levelNo) > 0;
}

bool ItemsModel::areAllCollectedForZone(int zone) const
{
    constexpr int CHESTS = 3; // each level has three chests
    // A zone without normal levels counts as complete, since `all_of` is true for an empty list.
    return std::ranges::all_of(
        LevelsModel::current().getLevelsByZone(zone, LevelVO::NORMAL_LEVEL),
        [this](const LevelVO* level) { return collectedAmountForLevel(level->number) >= CHESTS; });
}

bool ItemsModel::areAllCollectedForZoneByLevel(int levelNo) const
{
    return areAllCollectedForZone(LevelsModel::current().getZone(levelNo));
}

std::vector<std::string> ItemsModel::needItemsForZone(int zone) const
{
    std::vector<std::string> names;
    for (const LevelVO* poi : LevelsModel::current().getLevelsByZone(zone, LevelVO::POI_LEVEL))
        for (const RequiredItem& item : poi->requiredItems)
            if (getAmount(item.name) - poi->itemOffset(item.name) < item.amount)
                names.push_back(item.name);
    return names;
}

std::vector<std::string> ItemsModel::needItemsForZoneByLevel(int levelNo) const
{
    return needItemsForZone(LevelsModel::current().getZone(levelNo));
}

bool ItemsModel::hasLevelNeededItem(int levelNo) const
{
    const std::vector<std::string> needed = needItemsForZoneByLevel(levelNo);
    // An item that was already got in this level does not count, even if the zone needs more of
    // it. A missing level has no item names, which gives false.
    return std::ranges::any_of(itemNamesOf(LevelsModel::current().getLevel(levelNo)), [&](const std::string& name) {
        return std::ranges::find(needed, name) != needed.end() && !hasGotForLevel(name, levelNo);
    });
}
