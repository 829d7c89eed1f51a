#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "model/vos/ItemVO.h"

#include <map>
#include <optional>
#include <vector>

struct UserEvent;

/// What the player collects besides coins, lives and boosters, and where each was got.
class ItemsModel : public Owner, public Current<ItemsModel> {
public:
    static constexpr const char *KEY = "key", *CHEST = "chest", *INFINITY_TIME = "infinityTime";
    static constexpr const char* MERCHANT_LEVEL = "merchant_level"; // of earlier versions, see `MapMerchantModel`

    explicit ItemsModel(EventSender& dispatcher);

    /// The catalogue: the table's items, then item1, item2 … of all zones.
    void loadItems(const Value& rows);
    /// What the player has of it; anything else is passed over.
    void loadUserItems(const Value& items);

    // An item that the catalogue lacks is told in the log and changes nothing.

    /// Got somewhere; the info tells where.
    void addItem(const std::string& name, int amount = 1, const std::string& info = "");
    /// Changes and stores it, and leaves the server to the caller.
    const ItemVO* addItemLocally(const std::string& name, int amount, const std::string& info);
    /// One of many, after which comes `storeAndTell`.
    const ItemVO* countItem(const std::string& name, int amount, const std::string& info);
    void storeAndTell();
    /// All that there is of it.
    void removeItem(const std::string& name);
    /// One that was got there. The server is left to the caller.
    void removeLocally(const std::string& name, const std::string& info);
    /// What can't be paid is bought as soon as there are coins enough, unless the player thinks better of it. False
    /// until it is paid; then the function is called.
    bool buyItem(const std::string& name, const std::string& info = "", int amount = 1,
                 const std::function<void()>& onBought = {});
    /// The server learns of it in another way.
    void awardMapPrize(const std::map<std::string, int>& items);

    /// None when the catalogue lacks it.
    const ItemVO* getItem(const std::string& name) const;
    int getAmount(const std::string& name) const;
    /// Has one, or the means for it.
    bool canAfford(const std::string& name) const;
    bool hasGotForLevel(const std::string& name, int levelNo) const;
    /// Whether the item has this very entry.
    bool hasGotByString(const std::string& name, const std::string& entry) const;

    // What a level's chests can give, and what of it the player has got there.

    std::vector<std::string> collectedItemForLevel(int levelNo) const;
    int collectedAmountForLevel(int levelNo) const { return static_cast<int>(collectedItemForLevel(levelNo).size()); }
    /// Also when there is no such level.
    bool isAnyItemCollected(int levelNo) const;
    bool areAllCollectedForZone(int zone) const;
    bool areAllCollectedForZoneByLevel(int levelNo) const;
    /// What the zone's points of interest still lack, once for each of them.
    std::vector<std::string> needItemsForZone(int zone) const;
    std::vector<std::string> needItemsForZoneByLevel(int levelNo) const;
    /// The level can still give something that its zone lacks.
    bool hasLevelNeededItem(int levelNo) const;

    /// Added since the map last showed them.
    const std::vector<std::string>& lastCollectedItems() const { return _lastCollected; }
    void cleanLastCollectedItems() { _lastCollected.clear(); }

private:
    EventSender& _dispatcher;
    std::vector<ItemVO> _items;
    std::unordered_map<std::string, size_t> _places; // there, by name
    std::vector<std::string> _lastCollected;

    ItemVO* find(const std::string& name);
    void store() const;
};
