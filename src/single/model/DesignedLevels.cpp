/*
 * Reads the rows into a map and builds the pointer indexes in a second pass, when each level has
 * its final place and no later row can replace it.
 */
#include "model/DesignedLevels.h"

#include "model/Serializer.h"

#include <algorithm>

DesignedLevels::DesignedLevels(const Value& rows) : _sourceRows(rows)
{
    std::map<int, std::map<std::string, int>> needs; // items for the houses read so far, by zone
    for (const Value& row : rows.items()) {
        LevelVO level = Serializer::deserializeLevel(row);
        if (level.mode == LevelVO::NORMAL_LEVEL)
            lastLevelByMap[level.map] = std::max({1, lastLevelByMap[level.map], level.number});
        else if (level.mode == LevelVO::POI_LEVEL) {
            // The offset is what rows read earlier need in this zone: after a row of `order` 1
            // that needs 3 of an item, it is 3. The order of the rows therefore matters.
            for (const RequiredItem& item : level.requiredItems)
                level.requiredItemsOffset[item.name] = needs[level.zone][item.name];
            if (level.order == 1)
                for (const RequiredItem& item : level.requiredItems)
                    needs[level.zone][item.name] += item.amount;
        }
        worldsNo = std::max(worldsNo, level.map);
        levels[level.number] = std::move(level);
    }
    for (const auto& [number, level] : levels) {
        levelsByZone[level.zone].push_back(&level);
        if (level.mode == LevelVO::POI_LEVEL)
            pois.push_back(&level);
    }
}
