#pragma once

#include "display/Geometry.h"
#include "event/EventSender.h"

#include <string>
#include <vector>

/// Sent on the event bus when the attempt's score or tasks change.
struct ScoreEvent {
    struct Score {
        std::vector<Point> pos = {}; // where the points are shown
        int score = 0;               // the points of this match; negative for an undo
        int percent = 0;             // how much of the board is cleared
        int countTiles = 0;          // tiles that are left on the board
        bool usedBomb = false;
    };
    static constexpr EventType<Score> SCORE_UPDATE{"scoreUpdate"};

    struct Tasks {
        std::vector<std::string> taskTypes = {}; // the type of the task for each tile that counted
        bool isFinish = false; // the tile was removed by a single tap, so it only counts for `COLLECT_TILES_TASK`
    };
    /// Tiles were checked for the tasks. `TasksBar` shows the animations of those that counted.
    static constexpr EventType<Tasks> TASKS_UPDATE{"tasksUpdate"};
    struct UndoneTask {
        std::string taskType = {};
    };
    static constexpr EventType<UndoneTask> TASKS_UNDO{"tasksUndo"};

    static constexpr EventType<ScoreEvent> STARS_UPDATE{"starsUpdate"};
    static constexpr EventType<ScoreEvent> MAKE_TASK_DONE{"makeTaskDone"};
};
