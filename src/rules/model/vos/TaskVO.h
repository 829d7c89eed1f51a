#pragma once

#include "utils/Fields.h"

#include <map>
#include <memory>

/// What the player has to collect to win a level.
struct TaskVO {
    static constexpr const char* COLLECT_TILES_TASK = "collectTiles";
    static constexpr const char* COLLECT_GOLDEN_TASK = "collectGold";
    static constexpr const char* COLLECT_GEMS_TASK = "collectGems";

    std::string type;
    Value params; // for the golden pair: positions that the designer chose for it
    int amount = 0;
    int achieved = 0; // collected in this attempt
    int time = 0;     // the time limit in seconds; 0 for the usual limit

    static void fields(auto&& field)
    {
        field("type", &TaskVO::type);
        field("params", &TaskVO::params);
        field("amount", &TaskVO::amount);
        field("achieved", &TaskVO::achieved);
        field("time", &TaskVO::time);
    }
};

/// The tasks of an attempt, by type. They are shared because the board still needs them after the next attempt's tasks
/// were chosen.
using AttemptTasks = std::map<std::string, std::shared_ptr<TaskVO>>;
