#pragma once

#include "display/Geometry.h"
#include "event/EventSender.h"

#include <string>
#include <vector>

/// Points and tasks of the level.
struct ScoreEvent {
    static constexpr EventType<ScoreEvent> SCORE_UPDATE{"scoreUpdate"}; // score, pos, countTiles, percent, usedBomb
    static constexpr EventType<ScoreEvent> TASKS_UPDATE{"tasksUpdate"}; // taskTypes, isFinish
    static constexpr EventType<ScoreEvent> TASKS_UNDO{"tasksUndo"};     // taskType
    static constexpr EventType<ScoreEvent> STARS_UPDATE{"starsUpdate"};
    static constexpr EventType<ScoreEvent> MAKE_TASK_DONE{"makeTaskDone"};

    std::vector<Point> pos = {}; // where the points appear
    int score = 0;               // below 0 when a pair is taken back
    int percent = 0;             // of the board that is cleared
    int countTiles = 0;          // that are left
    std::string taskType = {};
    std::vector<std::string> taskTypes = {};
    bool isFinish = false;
    bool usedBomb = false;
};
