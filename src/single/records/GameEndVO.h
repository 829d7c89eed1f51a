#pragma once

#include <string>
#include <vector>

/// The result of the attempt that has just ended. It decides what the player sees next on the map.
struct GameEndVO {
    static constexpr const char *END_SUCCESS = "endSuccess", *END_TIMEOUT = "endTimeOut", *END_MOVESOUT = "endMovesOut",
                                *END_TASKS_LOSE = "endTaskLose", *END_EXIT = "endExit";

    struct TaskResult {
        std::string type;
        bool isComplete = false;
        int amount = 0; // how many had to be collected
    };

    int levelNo = 0;
    std::string mode = {};   // "normal", "poi", "egl" or "liveOp"
    std::string ending = {}; // one of the `END_…` constants
    bool completed = false;
    bool isLastLevel = false; // the last one of an endless set or a live event

    int score = 0; // 0 if the level was lost
    int stars = 0;
    int prize = 0;          // coins for stars that the player did not have yet in this level
    bool scoreDone = false; // the score was high enough for one star
    bool tasksDone = false;
    std::vector<TaskResult> taskResults = {};
    int timeLeft = 0;
    int bestScore = 0, overallScore = 0; // before this attempt: high score of the level, and the sum of all
    bool isHighScore = false;
    int fails = 0; // lost attempts in all levels since the game was started
    int totalAwardCoinsNo = 0;

    bool showChestPanel = false;
    bool showFlyingItemsPanel = false;
};
