#pragma once

#include "codec/Value.h"

#include <vector>

/// What the sets of the endless loop are like, for a range of their numbers. Levels count within the set, from 1.
struct EglInfoVO {
    struct Difficulty {
        std::vector<double> levelsRange = {};
        std::vector<double> difficultyChance = {}; // of each kind of level
        static void fields(auto&& field)
        {
            field("levelsRange", &Difficulty::levelsRange);
            field("difficultyChance", &Difficulty::difficultyChance);
        }
    };
    struct Task {
        std::vector<double> levelsRange = {};
        std::vector<double> taskChance = {}; // of each task
        static void fields(auto&& field)
        {
            field("levelsRange", &Task::levelsRange);
            field("taskChance", &Task::taskChance);
        }
    };

    std::vector<double> range = {};
    int numLevels = 0;
    std::vector<int> rewardLevels = {}; // three; the last one is the set's last
    std::vector<Value> rewards = {};    // for each of them
    int winCoinReward = 0;              // for every level
    std::vector<int> exactPreset = {};  // designed levels that are always the same; 0: it is drawn
    std::vector<Difficulty> difficultyProbability = {};
    std::vector<Task> taskProbability = {};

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
