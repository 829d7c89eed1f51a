#pragma once

#include <string>
#include <vector>

/// A level that has just ended.
struct GameEndVO {
    struct TaskResult {
        std::string type;
        bool isComplete = false;
        int amount = 0; // that was asked for
    };

    int levelNo = 0;
    std::string mode = {}; // "normal", "poi", "egl" or "liveOp"
    std::string ending = {};
    bool completed = false;
    bool isLastLevel = false; // of a set or an event

    int score = 0; // nothing for a level that was lost
    int stars = 0;
    int prize = 0;          // coins for new stars
    bool scoreDone = false; // there were points enough for a star
    bool tasksDone = false;
    std::vector<TaskResult> taskResults = {};
    int timeLeft = 0;
    int bestScore = 0, overallScore = 0; // before it: of the level, of all levels
    bool isHighScore = false;
    int fails = 0; // levels that were lost in this run, of all
    int totalAwardCoinsNo = 0;

    bool showChestPanel = false;
    bool showFlyingItemsPanel = false;
};
