#pragma once

#include "model/vos/LevelVO.h"

#include <map>
#include <vector>

/// All levels in the game data, and indexes of them. Reading takes long, so it can run on a worker thread.
struct DesignedLevels {
    std::map<int, LevelVO> levels;                           // by level number
    std::vector<const LevelVO*> pois;                        // all stages of all houses
    std::map<int, std::vector<const LevelVO*>> levelsByZone; // levels and houses by zone
    std::map<int, int> lastLevelByMap;
    int worldsNo = 0;

    DesignedLevels() = default;
    explicit DesignedLevels(const Value& rows);
    DesignedLevels(DesignedLevels&&) = default; // no copies: their pointers would point into the original
    DesignedLevels& operator=(DesignedLevels&&) = default;
    bool wasReadFrom(const Value& rows) const { return rows.isList() && rows == _sourceRows; }

private:
    Value _sourceRows;
};
