#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "model/vos/ItemVO.h"

#include <vector>

/// What the player collects besides coins, lives and boosters, and where each was got.
class ItemsModel : public Owner, public Current<ItemsModel> {
public:
    static constexpr const char *KEY = "key", *CHEST = "chest", *MERCHANT_LEVEL = "merchant_level",
                                *INFINITY_TIME = "infinityTime";

    explicit ItemsModel(EventSender& dispatcher) : _dispatcher(dispatcher) {}

    /// The catalogue: the table's items, then item1 to item183.
    void loadItems(const Value& rows);
    /// What the player has of it; anything else is passed over.
    void loadUserItems(const Value& items);

    /// Got somewhere; the info tells where. An item that the catalogue lacks is passed over.
    void addItem(const std::string& name, int amount = 1, const std::string& info = "");
    /// Changes and stores it, and leaves the server to the caller.
    const ItemVO* addItemLocally(const std::string& name, int amount, const std::string& info);

    /// None when the catalogue lacks it.
    const ItemVO* getItem(const std::string& name) const;
    int getAmount(const std::string& name) const;
    bool hasGotForLevel(const std::string& name, int levelNo) const;
    /// How many of the level's items the player has got there.
    int collectedAmountForLevel(int levelNo) const;
    /// Whether the item has this very entry.
    bool hasGotByString(const std::string& name, const std::string& entry) const;

    /// Added since the map last showed them.
    const std::vector<std::string>& lastCollectedItems() const { return _lastCollected; }
    void cleanLastCollectedItems() { _lastCollected.clear(); }

private:
    EventSender& _dispatcher;
    std::vector<ItemVO> _items;
    std::vector<std::string> _lastCollected;

    void store() const;
};
