#pragma once

/// The game asks then what there is to teach: see `TutorialsModel::teachAt`. Each step names its own.
enum class TutorialMoment {
    NEVER,          // only the trigger of its entry brings the step
    LEVEL_COUNTED,  // on the map, before anything opens by itself
    REWARDS_LANDED, // there
    MAP_RESTS,      // and the player is to choose
    WORLD_WON,
    WORLD_LEFT, // the next one can be chosen
    WORLDS_SHOWN,
    ALL_WON,
    LOOP_OPEN, // of levels without end

    // In a level, and behind its end.
    LEVEL_BEGINS,
    FLOWERS_FALL,

    // On panels.
    CHESTS_WAIT,
    ITEM_FOUND, // in one of them
    HOUSE_STARTS,
    HOUSE_LACKS_THINGS,
};
