#pragma once

#include "base/Static.h"
#include "model/vos/LevelVO.h"
#include "model/vos/MapVOs.h"

#include <optional>
#include <string>
#include <vector>

/// Which item a level's chest gives: one that the houses of its zone need and that was not got on this level. The item
/// that the player is furthest from having comes most often.
class PredictionTreasureSystem {
public:
    /// An item that the player was promised, for all chests until the next level is started from its panel.
    inline static Static<std::string> PREDICTED_BY_TUTORIAL;
    /// Items whose need is met to nearly the same part come equally often; this is the difference, in percent, from
    /// which they don't.
    inline static Static<int> maxItemPercentDifferenceAllowed{0};
    static void parseData(const Value& gameData);

    /// While an item is predicted, the chests give that one alone. The promised one goes before the one named here.
    PredictionTreasureSystem(int zoneNo, int levelNo, std::string predefinedItemName = "");

    /// The item that comes with a victory, one of the level's own; none when chance would give another.
    static std::optional<PredefinedItemVO> getNextItem(const LevelVO& level);

    /// Draws an item; "" when there is none to give.
    std::string getChestData() const;
    /// The player has got it here. With `cleanPredefinedItem` nothing is predicted any more.
    void usesItems(const std::string& itemName, bool cleanPredefinedItem = false);
    /// In percent.
    double getChance(const std::string& itemName) const;
    /// For developers: a line for each item.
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

    void updateChances();
};
