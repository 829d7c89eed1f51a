/*
 * Declares the events of a level, which all share one set of parameters. The comment beside an
 * event names the members that matter for it; the others keep their defaults, so a listener can't
 * tell from a 0 or an empty text whether the sender set it. Events without such a comment only
 * signal that something happened.
 */
#pragma once

#include "event/EventSender.h"

#include <functional>
#include <string>
#include <vector>

// Declared only by name because the event holds just pointers to tiles; code that uses a tile
// needs its full class.
class ITile;

/// The course of a level, and of the program while it is played.
struct GameEvent {
    static constexpr EventType<GameEvent> START_GAME{"startGame"}; // level, mode
    static constexpr EventType<GameEvent> GAME_STARTED{"gameStarted"};
    static constexpr EventType<GameEvent> PAUSE_GAME{"pauseGame"};          // level, lockBoard
    static constexpr EventType<GameEvent> RESUME_GAME{"resumeGame"};        // level
    static constexpr EventType<GameEvent> END_GAME_CALLED{"endGameCalled"}; // endType, score, stars
    static constexpr EventType<GameEvent> END_GAME_INITIATED{"endGameInitiated"};
    static constexpr EventType<GameEvent> END_GAME{"endGame"}; // endType, score, stars
    static constexpr EventType<GameEvent> END_GAME_LOOP{"endGameLoop"};
    static constexpr EventType<GameEvent> END_GAME_LOOP_TIME_UPDATE{"endGameLoopTimeUpdate"};
    static constexpr EventType<GameEvent> GOLD_FOUND_ANIMATION{"goldFoundAnimation"};
    static constexpr EventType<GameEvent> START_FLOWERS_TIME{"startFlowersTime"};
    static constexpr EventType<GameEvent> READY_FLOWERS_TIME{"readyFlowersTime"};
    static constexpr EventType<GameEvent> END_FLOWERS_TIME{"endFlowersTime"};
    static constexpr EventType<GameEvent> MULTIPLIER_BAR_END{"multiplierBarEnd"};
    static constexpr EventType<GameEvent> BOARD_INITED{"boardInit"}; // order
    static constexpr EventType<GameEvent> MAKE_PAIR{"makePair"};     // tiles
    static constexpr EventType<GameEvent> RIG_MODE_CHANGED{"rigModeChanged"};
    static constexpr EventType<GameEvent> RIG_INFO_CHANGED{"rigInfoChanged"};
    static constexpr EventType<GameEvent> TASKS_UPDATED{"tasksUpdated"};
    static constexpr EventType<GameEvent> ALL_TASK_DONE{"allTasksDone"};
    // The text differs from the constant's name here, so a search for one does not find the other.
    static constexpr EventType<GameEvent> SHOW_FINAL_ANIMATION{"showKeyAnimation"}; // endType, callBack
    static constexpr EventType<GameEvent> HIDE_FINAL_ANIMATION{"hideKeyAnimation"};
    static constexpr EventType<GameEvent> CHECK_EXTRA_TIME{"checkExtraTime"}; // seconds, tiles
    static constexpr EventType<GameEvent> ADDED_EXTRA_TIME{"addedExtraTime"}; // seconds
    static constexpr EventType<GameEvent> GAME_DEACTIVATED{"gameDeactivated"};
    static constexpr EventType<GameEvent> GAME_ACTIVATED{"gameActivated"};
    static constexpr EventType<GameEvent> HIDE_HINT_FOR_10_MS{"hideHintFor10Ms"};
    static constexpr EventType<GameEvent> ADS{"ads"};

    // The defaults let a sender name only what it needs, in the order of declaration, as in
    // `{.level = 7, .mode = "poi"}`.
    int level = 0;
    std::string mode = {};
    bool lockBoard = false;
    std::string endType = {}; // one of the level's endings
    int score = 0;
    int stars = 0;
    // With -5, for example, five seconds are taken from the player.
    int seconds = 0; // below 0 they are taken
    int order = 0;   // of the level's stage
    // Copying the event copies these pointers but not the tiles, and does not keep them alive.
    std::vector<ITile*> tiles = {};
    // Empty unless the sender sets it; calling an empty function throws, so test it first.
    std::function<void()> callBack = {};
};
