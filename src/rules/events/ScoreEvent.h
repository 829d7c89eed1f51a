#pragma once

#include "display/Geometry.h"
#include "event/EventSender.h"

#include <string>
#include <vector>

/// Points and tasks of the level.
struct ScoreEvent {
    struct Score {
        std::vector<Point> pos = {}; // where the points appear
        int score = 0;               // below 0 when a pair is taken back
        int percent = 0;             // of the board that is cleared
        int countTiles = 0;          // that are left
        bool usedBomb = false;
    };
    static constexpr EventType<Score> SCORE_UPDATE{"scoreUpdate"};

    struct Tasks {
        std::vector<std::string> taskTypes = {};
        bool isFinish = false;
    };
    static constexpr EventType<Tasks> TASKS_UPDATE{"tasksUpdate"};
    struct Undone {
        std::string taskType = {};
    };
    static constexpr EventType<Undone> TASKS_UNDO{"tasksUndo"};

    static constexpr EventType<ScoreEvent> STARS_UPDATE{"starsUpdate"};
    static constexpr EventType<ScoreEvent> MAKE_TASK_DONE{"makeTaskDone"};
};
