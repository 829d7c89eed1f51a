#pragma once

#include "event/EventSender.h"

#include <functional>
#include <string>
#include <vector>

class ITile;

/// Sent on the event bus while a level is played.
struct GameEvent {
    struct AttemptStart {
        int level = 0;
        std::string mode = {};
    };
    /// An attempt begins. `Game` creates and deals the board.
    static constexpr EventType<AttemptStart> START_GAME{"startGame"};
    /// The panels that are shown before a level are closed, so the level begins.
    static constexpr EventType<GameEvent> GAME_STARTED{"gameStarted"};

    // The attempt's clock stops, runs again, or shows another second.
    static constexpr EventType<GameEvent> PAUSE_GAME{"pauseGame"};
    static constexpr EventType<GameEvent> RESUME_GAME{"resumeGame"};
    static constexpr EventType<GameEvent> REMAINING_TIME_CHANGED{"timeChanged"};

    struct AttemptEnd {
        std::string endType = {}; // one of the end types of `GameModel`
        int score = 0;
        int stars = 0;
    };
    /// The attempt has ended, and its result is known. The last animations follow.
    static constexpr EventType<AttemptEnd> END_GAME_CALLED{"endGameCalled"};
    /// Sent before `END_GAME_CALLED`: the tasks are done, and the tiles that are left are being removed.
    static constexpr EventType<GameEvent> END_GAME_INITIATED{"endGameInitiated"};
    /// All animations at the end of the attempt are over, so the game returns to the map.
    static constexpr EventType<AttemptEnd> END_GAME{"endGame"};
    /// Sent before `END_GAME` if the level was one of the endless levels.
    static constexpr EventType<GameEvent> END_GAME_LOOP{"endGameLoop"};
    /// The time at which the endless levels end has changed, or a second has passed.
    static constexpr EventType<GameEvent> END_GAME_LOOP_TIME_UPDATE{"endGameLoopTimeUpdate"};
    struct FinalAnimation {
        std::string endType = {};
        std::function<void()> callBack = {};
    };
    /// Asks the bar that shows the level's reward, such as a chest's key, for its last animation. The bar calls
    /// `callBack` at the end.
    static constexpr EventType<FinalAnimation> SHOW_FINAL_ANIMATION{"showKeyAnimation"};
    static constexpr EventType<GameEvent> HIDE_FINAL_ANIMATION{"hideKeyAnimation"};

    struct BoardInited {
        int order = 0; // the stage of a house, from 1; 0 for other levels
    };
    static constexpr EventType<BoardInited> BOARD_INITED{"boardInit"};
    struct Pair {
        std::vector<ITile*> tiles = {};
    };
    static constexpr EventType<Pair> MAKE_PAIR{"makePair"};
    /// Tiles were counted for a task.
    static constexpr EventType<GameEvent> TASKS_UPDATED{"tasksUpdated"};
    static constexpr EventType<GameEvent> ALL_TASK_DONE{"allTasksDone"};
    /// Sent for each golden tile: when it is matched, and again after its animation.
    static constexpr EventType<GameEvent> GOLD_FOUND_ANIMATION{"goldFoundAnimation"};

    struct ExtraTimeRequest {
        int seconds = 0;                // negative if the player loses time
        std::vector<ITile*> tiles = {}; // the time tiles from which the seconds fly to the clock
    };
    /// Asks the attempt's clock to add or subtract seconds.
    static constexpr EventType<ExtraTimeRequest> CHECK_EXTRA_TIME{"checkExtraTime"};
    struct AddedTime {
        int seconds = 0;
    };
    /// The attempt's clock has added or subtracted seconds.
    static constexpr EventType<AddedTime> ADDED_EXTRA_TIME{"addedExtraTime"};
    static constexpr EventType<GameEvent> TIME_IS_UP{"timeIsUp"};

    // The bonus game after some victories, in which the player taps flowers: its title appears, the first flowers
    // appear, all flowers are gone.
    static constexpr EventType<GameEvent> START_FLOWERS_TIME{"startFlowersTime"};
    static constexpr EventType<GameEvent> READY_FLOWERS_TIME{"readyFlowersTime"};
    static constexpr EventType<GameEvent> END_FLOWERS_TIME{"endFlowersTime"};
    static constexpr EventType<GameEvent> MULTIPLIER_BAR_END{"multiplierBarEnd"};
    static constexpr EventType<GameEvent> RIG_MODE_CHANGED{"rigModeChanged"};
    static constexpr EventType<GameEvent> RIG_INFO_CHANGED{"rigInfoChanged"};

    static constexpr EventType<GameEvent> GAME_DEACTIVATED{"gameDeactivated"};
    static constexpr EventType<GameEvent> GAME_ACTIVATED{"gameActivated"};
    /// An attempt has ended, so an ad may be shown.
    static constexpr EventType<GameEvent> ADS{"ads"};
};
