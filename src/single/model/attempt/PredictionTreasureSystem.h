#pragma once

#include "base/Static.h"
#include "model/vos/LevelVO.h"
#include "records/MapVOs.h"

#include <optional>
#include <string>
#include <vector>

/// Chooses the item that a level's chest gives: one that the houses of the zone need and that the player has not got in
/// this level. Items of which the player lacks the most are the most likely.
class PredictionTreasureSystem {
public:
    /// An item that the player was promised. All chests give it until the next level is started from its panel.
    inline static Static<std::string> PREDICTED_BY_TUTORIAL;
    /// Items are equally likely as long as the player has nearly the same percentage of the needed amount of each item.
    /// From this difference in percent on, the item that is missing most is more likely.
    inline static Static<int> maxItemPercentDifferenceAllowed{0};
    static void parseData(const Value& gameData);

    /// If `predefinedItemName` is set, the chests give only that item. An item in `PREDICTED_BY_TUTORIAL` is preferred
    /// to it.
    PredictionTreasureSystem(int zoneNo, int levelNo, std::string predefinedItemName = "");

    /// Chooses the item for a victory. Returns none if the random choice is not one of the level's own items.
    static std::optional<PredefinedItemVO> getNextItem(const LevelVO& level);

    /// Chooses an item at random; "" if there is none left.
    std::string getChestData() const;
    /// Called when the player has got an item in this level. With `cleanPredefinedItem`, the chests can give other
    /// items than the predefined one from then on.
    void usesItems(const std::string& itemName, bool cleanPredefinedItem = false);
    /// In percent.
    double getChance(const std::string& itemName) const;
    /// A text for developers with a line for each item.
    std::string getStat() const;

private:
    struct RequiredItemVO {
        std::string itemName;
        int totalNeeded = 0;
        bool hasGot = false;
        bool isPredicted = false;
        double percentDone = 0;
        double chance = 0;

        void update();
    };

    std::string _predefinedItemName;
    std::vector<RequiredItemVO> _requiredItems;

    void updateItemChances();
};
