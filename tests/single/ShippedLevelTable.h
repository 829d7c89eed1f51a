#pragma once

#include "ShippedTables.h"
#include "model/LevelsModel.h"

#include <gtest/gtest.h>

/// The levels of the built content, read by a `LevelsModel`.
struct ShippedLevelTable : testing::Test {
    LevelsModel levels;

    void SetUp() override
    {
        levels.loadLevels(shippedTables()["LEVELS"]);
        ASSERT_GE(levels.levels().size(), 100u) << "the content is not built";
    }
};
