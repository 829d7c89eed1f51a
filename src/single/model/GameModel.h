#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "base/Static.h"
#include "event/EventSender.h"
#include "model/attempt/AttemptClock.h"
#include "model/attempt/ChestItem.h"
#include "model/attempt/GamePause.h"
#include "model/attempt/MatchTimes.h"
#include "model/vos/LevelVO.h"
#include "records/CurrentAttempt.h"
#include "records/GameEndVO.h"
#include "records/StatsContext.h"

#include <functional>
#include <string>
#include <vector>

/// The current attempt at a level: its tasks, time, score and result. Also knows whether a level, the map or a story is
/// shown. `startGame` begins the attempt when the level screen opens, `playing` is true while the board takes taps, and
/// `endGame` ends the attempt. `gameStarted` stays true until the map is shown.
class GameModel : public Owner, public Current<GameModel> {
public:
    static constexpr const char *NORMAL_MODE = LevelVO::NORMAL_LEVEL, *POI_MODE = LevelVO::POI_LEVEL,
                                *EGL_MODE = CurrentAttempt::EGL_MODE, *LIVE_OP_MODE = CurrentAttempt::LIVE_OP_MODE;

    // ---- end types of an attempt
    static constexpr const char* END_SUCCESS = GameEndVO::END_SUCCESS;
    static constexpr const char* END_TIMEOUT = GameEndVO::END_TIMEOUT;
    static constexpr const char* END_MOVESOUT = GameEndVO::END_MOVESOUT;
    static constexpr const char* END_TASKS_LOSE = GameEndVO::END_TASKS_LOSE;
    static constexpr const char* END_EXIT = GameEndVO::END_EXIT;

    static constexpr int INFINITY_TIME = AttemptClock::INFINITY_TIME;

    explicit GameModel(EventSender& dispatcher);

    // ---- start and end

    /// Does nothing if a level is still open.
    void startGame(int levelNo);
    /// The board takes taps.
    bool playing = false;
    /// What decides how the board is dealt.
    CurrentAttempt currentAttempt() const;
    /// The state of the attempt for reports.
    StatsContext statsContext() const;
    /// Sends `BoardEvent::BOARD_STABLE` after a moment: no tile moves any more, so the board can decide what comes
    /// next.
    void boardStable();
    /// Stops the event of `boardStable`. Called when another animation begins, which sends the event at its end.
    void cancelBoardStableEvent() { cancelLater(&GameModel::sendBoardStableEvent); }
    /// Ends the attempt if its task is done or the board is empty. If the time has run out, the player is offered more.
    void performGameEnding();
    void endGame(const std::string& ending);
    /// Called when the animations at the end of the level are over: returns to the map.
    void leaveLevel(const GameEndVO& end);
    /// The victory is certain, although the last tiles may still move.
    bool isWon() const;
    /// Records a victory after a new start, if the game was closed during the animations at the end of the level.
    void restoreStoredVictory();

    // ---- level

    int levelNo() const { return _levelNo; } // for a house, the number of its first stage
    std::string mode = NORMAL_MODE;          // what a victory counts for, see `GameInit`
    bool isPOI() const { return mode == POI_MODE; }
    /// The number of the current attempt among those at the same task of the level, from 1.
    int attempts() const;
    /// Tells how many symbols a deal uses, and on how many tiles each of them lies. Depends on the current task and on
    /// whether the deal is easy.
    const LevelVO::Symbols& getDuplicate(const LevelVO& level) const;
    /// The lamp always shines for subscribers. This is decided when the attempt begins, so a new subscription counts
    /// from the next level on.
    bool hasUnlimitedLamp() const { return _hasUnlimitedLamp; }
    /// Free tiles are marked as if the lamp booster were used.
    bool clickableTilesReveal() const;
    /// The player has all items that the house costs.
    static bool checkPoiReady(int levelNo);

    // ---- tasks

    AttemptTasks tasks; // one task in a level, none in a house
    /// Chooses the level's task. Its number is the number of opened chests, or random if all three are open. Returns
    /// the number. If `openedChests` is negative, it is looked up.
    int setTasksForLevel(int levelNo, int openedChests = -1);
    int currentChestsNo() const { return isPOI() ? 0 : _taskNo; } // the number of the current task, from 0
    int itemsCollectedNo() const;
    bool checkTaskDone(bool includeAllTasks = true) const;
    /// Notifies the task bar that these tasks have progressed.
    void tasksUpdate(const std::vector<std::string>& taskTypes, bool isFinish = false);
    /// The name of the current task in reports.
    std::string currentTasksForStatCompleted() const;

    // ---- tiles, counted over all stages of a house

    int levelTotalTiles() const { return _levelTotalTiles; }
    int levelUsedTiles = 0; // tiles removed by a match or a single tap
    int tilesLeft() const { return std::max(0, _levelTotalTiles - levelUsedTiles); }
    int totalTiles = 0;         // only on the current board
    int finishedLevelTiles = 0; // tiles that were left when the task was done

    // ---- time in seconds, the player's pace, and coins

    int timeLeft() const { return _attemptClock.secondsLeft(); }
    int timePlayed() const { return _attemptClock.secondsPlayed(); }
    int levelTotalTime() const { return _levelTotalTime; }
    bool isInfinityTime() const { return _levelTotalTime == INFINITY_TIME; }
    int poiStage = 0; // current stage of a house, from 0
    /// Called when the player has removed tiles, and with 0 when the board begins to take taps. The player's pace
    /// decides the time limits of later attempts.
    void makeMatch(int tiles);
    /// A description of the player's pace for developers.
    std::string matchTimesInfo() const;
    /// The coins for a victory, without those for the time that is left.
    int coinAward() const;
    /// The coins for all seconds that are left, not for one second.
    int coinsPerSec() const;

    // ---- score

    int score = 0;
    int multiplier = 1;
    /// Adds the points for a match, or for a tile that is left over after a victory, and returns them. They are shown
    /// at `positions` on the display stage.
    int scoreUpdate(const std::vector<Point>& positions, bool usedBomb = false);
    void undoScore(int points);
    void updateFlowersScore(int points, const std::vector<Point>& positions = {});

    // ---- taps in this attempt, for reports

    int match_clicks = 0;
    int deselect_other_tile_clicks = 0; // on a free tile that does not match the selected one
    int deselect_clicks = 0;
    int empty_clicks = 0;
    int unselectable_clicks = 0;
    void sendClickStat(int levelNo);

    // ---- boosters

    std::string activeHelper; // the booster that is working; no other one can be used meanwhile
    int helpersUsed = 0;      // only on the current board

    // ---- result of the last attempt

    struct AttemptResult {
        int gateUnlockedNo = 0;         // the gate that was opened after the attempt; -1 if there is none
        bool allItemsCollected = false; // all chests of the level were open before the attempt
        bool wasLevelPassed = false;    // the level was won before this attempt
        bool wasZonePassed = false;     // all levels and houses of the zone were won before
        int awardCoinsNo = 0;           // coins for the victory
        int totalAwardCoinsNo = 0;      // `awardCoinsNo` and the coins for the time that was left
        ChestItem chestItem;            // shown by the panel with the chests, which then clears it
        bool gotNeededItem = false;     // the item is needed for a house of the zone
    };
    AttemptResult lastResult;

    int gameSessionsCounter = 0; // attempts since the game was started

    // ---- what is shown: a level, the map or a story

    bool gameStarted() const { return _state == State::GAME; }
    bool mapStarted() const { return _state == State::MAP; }
    bool storyStarted() const { return _isStoryOn; }
    // The three setters of the state also update the music. A level or map that begins replaces the music of the story.
    void setGameStarted(bool isStarted) { setState(isStarted ? State::GAME : State::NONE, false); }
    void setMapStarted(bool isStarted);
    void setStoryStarted(bool isStarted) { setState(_state, isStarted); }

private:
    enum class State { NONE, GAME, MAP };

    EventSender& _dispatcher;
    State _state = State::NONE;
    bool _isStoryOn = false;
    int _levelNo = 0;
    int _taskNo = 0; // number of the current task, from 0; the same as the number of opened chests unless all are open
    bool _hasUnlimitedLamp = false;
    bool _hasAttemptEnded = false;
    bool _isVictorySaved = false;
    int _lostAttemptCount = 0; // lost attempts since the game was started
    int _levelTotalTiles = 0;
    GamePause _pause;
    AttemptClock _attemptClock;
    int _levelTotalTime = INFINITY_TIME;
    MatchTimes _matchTimes;

    void setState(State state, bool isStoryOn);
    void startClock(int seconds);
    int timeLimit(const LevelVO& level) const;
    void sendBoardStableEvent();
    void scoreLeftoverTiles();
    void saveVictory();
    void recordSavedVictory();
    /// `timeToFinish`: how many seconds the whole board takes at the player's pace.
    void recordAttemptEnd(const std::string& ending, const LevelVO& level, double timeToFinish);
    int starsForCurrentScore(int levelNo) const;
    bool countIfCloseLoss(const std::string& ending);
    static bool hasWonNoLevel();
    void giveVictoryCoins(int boardLevelNo);
    bool prepareChestsPanel(const LevelVO& level);
    void reportAttemptEnd(const GameEndVO& end, int boardLevelNo, bool isClose, int tilesLeft);
    void savePoiTime(const std::string& ending, int poi, int timeToFinish) const;
    void sendScoreUpdate(int points, const std::vector<Point>& positions, int countTiles, int percent, bool usedBomb);
};
