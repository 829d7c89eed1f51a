/*
 * Gives each test the levels of the built game: the fixture parses the content's JSON file and
 * loads its level table, and a missing file, bad JSON or fewer than 100 levels fails the set-up.
 */
#pragma once

#include "codec/Json.h"
#include "model/LevelsModel.h"

#include <fstream>
#include <gtest/gtest.h>
#include <iterator>

/// The worlds that are shipped, as the game reads them.
struct LevelTable : testing::Test {
    LevelsModel levels;

    void SetUp() override
    {
        std::ifstream file("build/content/assets/mobileData.json");
        ASSERT_TRUE(file) << "the content is not built";
        const auto data = Json::read(std::string(std::istreambuf_iterator(file), {}));
        ASSERT_TRUE(data);
        levels.loadLevels((*data)["LEVELS"]);
        ASSERT_GE(levels.levels().size(), 100u);
    }
};
