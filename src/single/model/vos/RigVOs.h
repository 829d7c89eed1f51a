#pragma once

#include "utils/Fields.h"

#include <optional>

// How hard attempts are dealt. Ranges are [from, to], both included; one that is missing holds nothing.

/// The chance of a mode in some of the attempts.
struct RigAttemptVO {
    std::vector<double> range; // of attempts that were lost, plus one
    double rigChance = 0;
    std::vector<double> closeChance; // which part of the losses was close
    double easyModeChance = 0;

    static void fields(auto&& field)
    {
        field("range", &RigAttemptVO::range);
        field("rigChance", &RigAttemptVO::rigChance);
        field("closeChance", &RigAttemptVO::closeChance);
        field("easyModeChance", &RigAttemptVO::easyModeChance);
    }
};

/// When a player who can't win a level shall get an easy board.
struct RigEasyModeVO {
    std::vector<RigAttemptVO> attempts;
    double hoursAfterLastAttempt = 0;
    double hoursAfterFirstAttempt = 0;
    int closeAttempts = 0;
    int failedAttempts = 0;  // enough on their own
    int failedAttempts2 = 0; // enough after some hours

    static void fields(auto&& field)
    {
        field("attempts", &RigEasyModeVO::attempts);
        field("hoursAfterLastAttempt", &RigEasyModeVO::hoursAfterLastAttempt);
        field("hoursAfterFirstAttempt", &RigEasyModeVO::hoursAfterFirstAttempt);
        field("closeAttempts", &RigEasyModeVO::closeAttempts);
        field("failedAttempts", &RigEasyModeVO::failedAttempts);
        field("failedAttempts2", &RigEasyModeVO::failedAttempts2);
    }
};

/// The chances that the first shuffle of a board leaves no way to win, the second one, and so on.
struct RigReshuffleAttemptVO {
    std::vector<double> range; // as in `RigAttemptVO`
    std::vector<double> rigChance;

    static void fields(auto&& field)
    {
        field("range", &RigReshuffleAttemptVO::range);
        field("rigChance", &RigReshuffleAttemptVO::rigChance);
    }
};

/// All of it for the levels of one difficulty.
struct RigSegmentVO {
    std::string name;
    std::vector<RigAttemptVO> attempts;
    std::vector<RigReshuffleAttemptVO> reshuffleAttempts;
    std::optional<RigEasyModeVO> easyMode;

    static void fields(auto&& field)
    {
        field("name", &RigSegmentVO::name);
        field("attempts", &RigSegmentVO::attempts);
        field("reshuffleAttempts", &RigSegmentVO::reshuffleAttempts);
        field("easyMode", &RigSegmentVO::easyMode);
    }
};

/// Levels whose chests are all open, played once more.
struct RigLevelProbabilityVO {
    struct Chances {
        double disabled = 0;
        double regular = 0; // the rest is easy

        static void fields(auto&& field)
        {
            field("disabled", &Chances::disabled);
            field("regular", &Chances::regular);
        }
    };
    std::vector<double> level_range;
    Chances rig_mode_chance;
    std::vector<double> reshuffleRigChance; // as in `RigReshuffleAttemptVO`

    static void fields(auto&& field)
    {
        field("level_range", &RigLevelProbabilityVO::level_range);
        field("rig_mode_chance", &RigLevelProbabilityVO::rig_mode_chance);
        field("reshuffleRigChance", &RigLevelProbabilityVO::reshuffleRigChance);
    }
};
