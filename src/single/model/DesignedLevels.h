#pragma once

#include "model/vos/LevelVO.h"

#include <map>
#include <vector>

/// The levels of the game data, and what follows from them all. Reading them takes a while: `Workers` can do it.
struct DesignedLevels {
    std::map<int, LevelVO> levels; // by number
    std::vector<const LevelVO*> pois;
    std::map<int, std::vector<const LevelVO*>> zones;
    std::map<int, int> maxLevels; // of each map
    int worldsNo = 0;

    DesignedLevels() = default;
    explicit DesignedLevels(const Value& rows);
    DesignedLevels(DesignedLevels&&) = default; // a copy would point at the levels of the first
    DesignedLevels& operator=(DesignedLevels&&) = default;
    /// Whether it was read from these very rows.
    bool isOf(const Value& rows) const { return rows.isList() && rows == _rows; }

private:
    Value _rows;
};
