#pragma once

#include "codec/Value.h"

#include <vector>

/// How sets of endless levels ("egl") are generated. `range` tells to which sets the row applies. Levels are numbered
/// within their set, from 1.
struct EglInfoVO {
    struct DifficultyChances {
        std::vector<double> levelsRange = {};
        std::vector<double> difficultyChance = {}; // weight of each pool in `LevelPools`
        static void fields(auto&& field)
        {
            field("levelsRange", &DifficultyChances::levelsRange);
            field("difficultyChance", &DifficultyChances::difficultyChance);
        }
    };
    struct TaskChances {
        std::vector<double> levelsRange = {};
        std::vector<double> taskChance = {}; // weight of each task: golden pair, gems, all tiles
        static void fields(auto&& field)
        {
            field("levelsRange", &TaskChances::levelsRange);
            field("taskChance", &TaskChances::taskChance);
        }
    };

    std::vector<double> range = {};
    int numLevels = 0;
    std::vector<int> rewardLevels = {}; // the three levels with a reward; the last one also ends the set
    std::vector<Value> rewards = {};    // one for each of `rewardLevels`
    int winCoinReward = 0;              // coins for each victory
    std::vector<int> exactPreset = {};  // numbers of designed levels to use; 0 for a random one
    std::vector<DifficultyChances> difficultyProbability = {};
    std::vector<TaskChances> taskProbability = {};

    static void fields(auto&& field)
    {
        field("range", &EglInfoVO::range);
        field("numLevels", &EglInfoVO::numLevels);
        field("rewardLevels", &EglInfoVO::rewardLevels);
        field("rewards", &EglInfoVO::rewards);
        field("winCoinReward", &EglInfoVO::winCoinReward);
        field("exactPreset", &EglInfoVO::exactPreset);
        field("difficultyProbability", &EglInfoVO::difficultyProbability);
        field("taskProbability", &EglInfoVO::taskProbability);
    }
};
