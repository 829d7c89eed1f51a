#pragma once

#include "utils/Fields.h"

#include <array>
#include <vector>

/// The designed levels that live events and endless sets reuse, in five pools from easy to hard.
class LevelPools {
public:
    static constexpr std::array POOL_NAMES{"SUPER RELIEF", "RELIEF", "BUILD UP", "BLOCKER", "SUPER BLOCKER"};

    LevelPools() = default;
    /// `table` is `LEVEL_POOL` of the game data.
    explicit LevelPools(const Value& table)
    {
        for (size_t i = 0; i < POOL_NAMES.size(); ++i)
            _pools[i] = fromValue<std::vector<int>>(table[POOL_NAMES[i]]);
    }

    /// Returns a pool. If it is empty, the next one with levels is used; the first pool follows the last.
    const std::vector<int>& pool(size_t index) const
    {
        for (size_t step = 0; step < _pools.size(); ++step)
            if (const auto& found = _pools[(index + step) % _pools.size()]; !found.empty())
                return found;
        return _pools[0];
    }
    bool isEmpty() const { return pool(0).empty(); }

private:
    std::array<std::vector<int>, POOL_NAMES.size()> _pools;
};
