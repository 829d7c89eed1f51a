#pragma once

#include "event/EventSender.h"

#include <functional>
#include <string>
#include <vector>

class ITile;

/// Sent on the event bus while a level is played.
struct GameEvent {
    struct Start {
        int level = 0;
        std::string mode = {};
    };
    static constexpr EventType<Start> START_GAME{"startGame"};
    static constexpr EventType<GameEvent> GAME_STARTED{"gameStarted"};

    // The attempt's clock stops or runs again.
    static constexpr EventType<GameEvent> PAUSE_GAME{"pauseGame"};
    static constexpr EventType<GameEvent> RESUME_GAME{"resumeGame"};
    static constexpr EventType<GameEvent> TIME_CHANGED{"timeChanged"};

    struct End {
        std::string endType = {}; // one of the end types of `GameModel`
        int score = 0;
        int stars = 0;
    };
    static constexpr EventType<End> END_GAME_CALLED{"endGameCalled"};
    static constexpr EventType<GameEvent> END_GAME_INITIATED{"endGameInitiated"};
    static constexpr EventType<End> END_GAME{"endGame"};
    static constexpr EventType<GameEvent> END_GAME_LOOP{"endGameLoop"};
    static constexpr EventType<GameEvent> END_GAME_LOOP_TIME_UPDATE{"endGameLoopTimeUpdate"};
    struct FinalAnimation {
        std::string endType = {};
        std::function<void()> callBack = {};
    };
    static constexpr EventType<FinalAnimation> SHOW_FINAL_ANIMATION{"showKeyAnimation"};
    static constexpr EventType<GameEvent> HIDE_FINAL_ANIMATION{"hideKeyAnimation"};

    struct BoardInited {
        int order = 0; // the stage of a house, from 1; 0 for other levels
    };
    static constexpr EventType<BoardInited> BOARD_INITED{"boardInit"};
    struct Pair {
        std::vector<ITile*> tiles = {}; // the matched tiles
    };
    static constexpr EventType<Pair> MAKE_PAIR{"makePair"};
    static constexpr EventType<GameEvent> TASKS_UPDATED{"tasksUpdated"};
    static constexpr EventType<GameEvent> ALL_TASK_DONE{"allTasksDone"};
    static constexpr EventType<GameEvent> GOLD_FOUND_ANIMATION{"goldFoundAnimation"};

    struct ExtraTime {
        int seconds = 0;                // negative if the player loses time
        std::vector<ITile*> tiles = {}; // the time tiles from which the seconds fly to the clock
    };
    static constexpr EventType<ExtraTime> CHECK_EXTRA_TIME{"checkExtraTime"};
    struct AddedTime {
        int seconds = 0;
    };
    static constexpr EventType<AddedTime> ADDED_EXTRA_TIME{"addedExtraTime"};
    static constexpr EventType<GameEvent> TIME_IS_UP{"timeIsUp"};

    static constexpr EventType<GameEvent> START_FLOWERS_TIME{"startFlowersTime"};
    static constexpr EventType<GameEvent> READY_FLOWERS_TIME{"readyFlowersTime"};
    static constexpr EventType<GameEvent> END_FLOWERS_TIME{"endFlowersTime"};
    static constexpr EventType<GameEvent> MULTIPLIER_BAR_END{"multiplierBarEnd"};
    static constexpr EventType<GameEvent> RIG_MODE_CHANGED{"rigModeChanged"};
    static constexpr EventType<GameEvent> RIG_INFO_CHANGED{"rigInfoChanged"};

    static constexpr EventType<GameEvent> GAME_DEACTIVATED{"gameDeactivated"};
    static constexpr EventType<GameEvent> GAME_ACTIVATED{"gameActivated"};
    static constexpr EventType<GameEvent> ADS{"ads"};
};
