#pragma once

#include "utils/Fields.h"

#include <map>
#include <memory>

/// What a level asks of the player beyond clearing tiles.
struct TaskVO {
    static constexpr const char* COLLECT_TILES_TASK = "collectTiles";
    static constexpr const char* COLLECT_GOLDEN_TASK = "collectGold";
    static constexpr const char* COLLECT_GEMS_TASK = "collectGems";

    std::string type;
    Value params; // for the golden pair: the places where it may lie
    int amount = 0;
    int achieved = 0; // in this attempt
    int time = 0;     // seconds; 0 leaves the usual limit

    static void fields(auto&& field)
    {
        field("type", &TaskVO::type);
        field("params", &TaskVO::params);
        field("amount", &TaskVO::amount);
        field("achieved", &TaskVO::achieved);
        field("time", &TaskVO::time);
    }
};

/// What an attempt plays for, by type. The board in play keeps its own alive when others are chosen.
using AttemptTasks = std::map<std::string, std::shared_ptr<TaskVO>>;
