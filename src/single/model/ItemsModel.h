#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "records/ItemVO.h"

#include <map>
#include <optional>
#include <vector>

struct UserEvent;

/// The items that the player collects, and where each of them was got.
class ItemsModel : public Owner, public Current<ItemsModel> {
public:
    // `KEY`: a gate key. `CHEST`: a treasure that the player has filled and not opened yet.
    static constexpr const char *KEY = "key", *CHEST = "chest", *INFINITY_TIME = "infinityTime";
    /// Earlier versions stored the level after which the merchant came as this item.
    static constexpr const char* MERCHANT_LEVEL = "merchant_level";

    explicit ItemsModel(EventSender& dispatcher);

    /// Creates all items: those in the game data, then "item1", "item2" … for all zones.
    void loadItems(const Value& rows);
    /// Reads how many of each item the player has. Unknown items are ignored.
    void loadUserItems(const Value& items);

    // ---- changes. Unknown items are logged and ignored.

    /// Adds items that the player has got. `info` tells where, usually by a level number.
    void addItem(const std::string& name, int amount = 1, const std::string& info = "");
    /// Adds and stores items without telling the server: the caller has to do that.
    const ItemVO* addItemWithoutServerCall(const std::string& name, int amount, const std::string& info);
    /// Adds items without storing them. Call `storeAndNotify` after the last one.
    const ItemVO* addItemWithoutStoring(const std::string& name, int amount, const std::string& info);
    void storeAndNotify();
    /// Takes all items with this name from the player.
    void removeItem(const std::string& name);
    /// Removes one item that the player has got at `info`, without telling the server.
    void removeItemWithoutServerCall(const std::string& name, const std::string& info);
    /// Buys items and calls `onBought`. Returns false if coins are missing: the player can get some in the store, and
    /// the items are bought as soon as there are enough.
    bool buyItem(const std::string& name, const std::string& info = "", int amount = 1,
                 const std::function<void()>& onBought = {});
    /// Adds items without telling the server: `CallsMap::awardMapPrize` reports the whole prize.
    void awardMapPrize(const std::map<std::string, int>& items);

    // ---- queries

    /// Returns nullptr for an unknown item.
    const ItemVO* getItem(const std::string& name) const;
    int getAmount(const std::string& name) const;
    /// The player has the item or enough money to buy it.
    bool canAfford(const std::string& name) const;
    bool hasGotForLevel(const std::string& name, int levelNo) const;
    /// Returns true if the `info` of the item contains this entry.
    bool hasGotByString(const std::string& name, const std::string& entry) const;

    // ---- items in the chests of levels

    /// The names of the items that the player has got from chests of this level.
    std::vector<std::string> collectedItemForLevel(int levelNo) const;
    int collectedAmountForLevel(int levelNo) const { return static_cast<int>(collectedItemForLevel(levelNo).size()); }
    /// Also returns true if there is no such level.
    bool isAnyItemCollected(int levelNo) const;
    bool areAllCollectedForZone(int zone) const;
    bool areAllCollectedForZoneByLevel(int levelNo) const;
    /// The items that the player still needs for the zone's houses. An item that two houses need is listed twice.
    std::vector<std::string> needItemsForZone(int zone) const;
    std::vector<std::string> needItemsForZoneByLevel(int levelNo) const;
    /// The level's chests can still give an item that the player needs for a house of the zone.
    bool hasLevelNeededItem(int levelNo) const;

    /// The items that were added since the map last showed new items.
    const std::vector<std::string>& lastCollectedItems() const { return _lastCollectedItems; }
    void cleanLastCollectedItems() { _lastCollectedItems.clear(); }

private:
    EventSender& _dispatcher;
    std::vector<ItemVO> _items;
    std::unordered_map<std::string, size_t> _indexByName;
    std::vector<std::string> _lastCollectedItems;

    ItemVO* find(const std::string& name);
    void store() const;
};
