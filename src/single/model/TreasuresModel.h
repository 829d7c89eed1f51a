#pragma once

#include "base/Current.h"
#include "records/ZoneTreasureVO.h"

#include <optional>
#include <string>
#include <vector>

/// The treasures of the zones. The items that the player gets in a zone's levels fill its treasure. A full treasure is
/// stored until the player gets its contents on the map.
class TreasuresModel : public Current<TreasuresModel> {
public:
    void loadTreasureData(const Value& records) { _treasures = fromValue<std::vector<ZoneTreasureVO>>(records); }

    /// Returns nullptr if the zone has no treasure.
    const ZoneTreasureVO* getTreasureByZone(int zone) const;
    /// The treasure that the zone shows if the player has got `gathered` items there; nullptr if all were given.
    const ZoneTreasureLevelVO* getTreasureByZoneAndKeys(int zone, int gathered) const;

    /// Gives the player an item from a level. If that fills a treasure, it is stored as full. The server decides that
    /// on its own, because other devices may have reported items, too.
    void collectItem(const std::string& item, int levelNo) const;
    bool shouldBeAwarded(int zone, int chestLevel) const;
    /// The zones with a full treasure, in the order in which they were filled.
    std::vector<int> zonesWithFullTreasure() const;
    /// The number of the zone's full treasure; 0 if there is none.
    int fullTreasureLevel(int zone) const;
    /// Gives the player the contents of a full treasure. Returns false if it is not full or was given before.
    bool reward(int zone, int chestLevel) const;

private:
    std::vector<ZoneTreasureVO> _treasures;
};
