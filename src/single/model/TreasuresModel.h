#pragma once

#include "base/Current.h"
#include "model/vos/ZoneTreasureVO.h"

#include <optional>
#include <string>
#include <vector>

/// The treasures of the zones. What the player gets in a zone's levels fills its chest; a full one waits until the map
/// hands it out, however often the game ends before.
class TreasuresModel : public Current<TreasuresModel> {
public:
    void loadTreasureData(const Value& records) { _treasures = fromValue<std::vector<ZoneTreasureVO>>(records); }

    /// None when the zone has no treasure.
    const ZoneTreasureVO* getTreasureByZone(int zone) const;
    /// The chest that the zone shows now; none when all were handed out.
    const ZoneTreasureLevelVO* getTreasureByZoneAndKeys(int zone, int gathered) const;

    /// The player gets an item of a level. If that fills a chest, the chest waits from now on. The server counts for
    /// itself, since other devices may have found something, too.
    void collect(const std::string& item, int levelNo) const;
    bool shouldBeAwarded(int zone, int chestLevel) const;
    /// The zones whose full chests wait, in the order in which they were filled.
    std::vector<int> waitingZones() const;
    /// The chest of this zone that waits; 0 for none.
    int fullChest(int zone) const;
    /// Pays a chest, once. False when it does not wait.
    bool reward(int zone, int chestLevel) const;

private:
    std::vector<ZoneTreasureVO> _treasures;
};
