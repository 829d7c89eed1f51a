#pragma once

#include "ShippedTables.h"
#include "model/Serializer.h"

#include <gtest/gtest.h>
#include <map>

/// Loads all levels that are delivered with the game, by their numbers.
struct ShippedLevels : testing::Test {
    std::map<int, LevelVO> levels;

    void SetUp() override
    {
        const Value tables = shippedTables();
        for (const Value& row : tables["LEVELS"].items()) {
            LevelVO level = Serializer::deserializeLevel(row);
            levels[level.number] = std::move(level);
        }
        ASSERT_GE(levels.size(), 100u) << "the content is not built";
    }
};
