#pragma once

#include "utils/Fields.h"

#include <optional>

// Game data about the difficulty of deals. A "rigged" deal leads to a dead end, an "easy" one has fewer different
// symbols. Ranges are [from, to], both included; a missing range contains nothing.

/// How likely an attempt is rigged or easy, for a range of attempts at the same level.
struct RigAttemptVO {
    std::vector<double> range; // number of the attempt; the first one is 1
    double rigChance = 0;
    // the row applies if the share of close losses among all earlier losses is in this range, from 0 to 1
    std::vector<double> closeChance;
    double easyModeChance = 0;

    static void fields(auto&& field)
    {
        field("range", &RigAttemptVO::range);
        field("rigChance", &RigAttemptVO::rigChance);
        field("closeChance", &RigAttemptVO::closeChance);
        field("easyModeChance", &RigAttemptVO::easyModeChance);
    }
};

/// The rules by which a player who keeps losing a level gets an easy deal.
struct RigEasyModeVO {
    std::vector<RigAttemptVO> attempts;
    /// An easy deal is possible only when this many hours have passed since the last and since the first attempt.
    double hoursAfterLastAttempt = 0, hoursAfterFirstAttempt = 0;
    int closeAttempts = 0;   // close losses that are enough, some hours after the last attempt
    int failedAttempts = 0;  // losses that are enough at any time
    int failedAttempts2 = 0; // losses that are enough, some hours after the first and the last attempt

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

/// The chances that a shuffle leads to a dead end: for the first shuffle of a board, the second one, and so on.
struct RigReshuffleAttemptVO {
    std::vector<double> range; // number of the attempt; the first one is 1
    std::vector<double> rigChance;

    static void fields(auto&& field)
    {
        field("range", &RigReshuffleAttemptVO::range);
        field("rigChance", &RigReshuffleAttemptVO::rigChance);
    }
};

/// The rules for all levels of one difficulty.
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

/// The chances of a normal, a rigged and an easy deal in levels that are played again after all of their chests were
/// opened.
struct RigLevelProbabilityVO {
    struct Chances {
        double disabled = 0; // a normal deal
        double regular = 0;  // a rigged deal; otherwise the deal is easy

        static void fields(auto&& field)
        {
            field("disabled", &Chances::disabled);
            field("regular", &Chances::regular);
        }
    };
    std::vector<double> level_range;
    Chances rig_mode_chance;
    std::vector<double> reshuffleRigChance; // chances that the first, the second … shuffle leads to a dead end

    static void fields(auto&& field)
    {
        field("level_range", &RigLevelProbabilityVO::level_range);
        field("rig_mode_chance", &RigLevelProbabilityVO::rig_mode_chance);
        field("reshuffleRigChance", &RigLevelProbabilityVO::reshuffleRigChance);
    }
};
