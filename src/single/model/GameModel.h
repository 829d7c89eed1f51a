#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "base/Static.h"
#include "controller/PlayState.h"
#include "event/EventSender.h"
#include "model/vos/GameEndVO.h"
#include "model/vos/LevelVO.h"
#include "systems/attempt/AttemptClock.h"
#include "systems/attempt/ChestItem.h"
#include "systems/attempt/GamePause.h"
#include "systems/attempt/MatchTimes.h"

#include <functional>
#include <string>
#include <vector>

/// The attempt at a level, from its start to its end: what it plays for, its time, its points, how it ends. Also tells
/// whether the player is in a level, in a story or on the map.
///
/// An attempt is started when the level screen comes up; `playing` once the board takes taps; ended by `endGame`. It
/// stays the game's level until the map or a story takes over.
class GameModel : public Owner, public Current<GameModel> {
public:
    static constexpr const char *NORMAL_MODE = LevelVO::NORMAL, *POI_MODE = LevelVO::POI, *EGL_MODE = "egl",
                                *LIVE_OP_MODE = "liveOp";

    // How an attempt ends.
    static constexpr const char* END_SUCCESS = "endSuccess";
    static constexpr const char* END_TIMEOUT = "endTimeOut";
    static constexpr const char* END_MOVESOUT = "endMovesOut";
    static constexpr const char* END_TASKS_LOSE = "endTaskLose";
    static constexpr const char* END_EXIT = "endExit";

    static constexpr int INFINITY_TIME = AttemptClock::INFINITY_TIME;

    explicit GameModel(EventSender& dispatcher);

    // Its course.

    /// Ignored while another level is on.
    void startGame(int levelNo);
    /// The board takes taps from now on.
    bool playing = false;
    /// What reports tell of it.
    PlayState playState() const;
    /// Tells in a moment that the board has come to rest, so that it is looked at for what comes next.
    void boardStable();
    /// Something else begins that will tell it.
    void cancelStable() { cancelLater(&GameModel::tellStable); }
    /// Ends the attempt when there is nothing left to do, or when the time is over and nobody wants more.
    void performGameEnding();
    void endGame(const std::string& ending);
    /// Nothing can take the victory any more, though its last tiles may still fly.
    bool isWon() const;
    /// The game was ended by the device while the player saw his victory: he has it when he comes back.
    void claimVictory();

    // The level.

    int levelNo() const { return _levelNo; } // a point of interest is called by its first stage
    std::string mode = NORMAL_MODE;          // what it counts for: one of the above
    bool isPOI() const { return mode == POI_MODE; }
    /// Including this one.
    int attempts() const;
    /// How the symbols of the level's board are to be dealt.
    const LevelVO::Symbols& getDuplicate(const LevelVO& level) const;
    /// A subscriber's, as the attempt began: a subscription counts from the next level on, and until its end.
    bool hasUnlimitedLamp() const { return _hasUnlimitedLamp; }
    /// Free tiles are shown as if a lamp were on.
    bool clickableTilesReveal() const;
    /// The player has all that the point of interest asks for.
    static bool checkPoiReady(int levelNo);

    // What it plays for.

    AttemptTasks tasks; // one in a level, none in a point of interest
    /// Chooses the task by the number of the level's chests that are open, and answers with that number. When none is
    /// named, those count that the player has opened; when he has all, chance decides.
    int setTasksForLevel(int levelNo, int openedChests = -1);
    int currentChestsNo() const { return isPOI() ? 0 : _stage; }
    int itemsCollectedNo() const;
    bool checkTaskDone(bool includeAllTasks = true) const;
    /// Tells the task bar which tasks came forward.
    void tasksUpdate(const std::vector<std::string>& taskTypes, bool isFinish = false);
    std::string currentTasksForStatCompleted() const;

    // Tiles, of all stages together.

    int levelTotalTiles() const { return _levelTotalTiles; }
    int levelUsedTiles = 0; // matched or taken by a tap
    int tilesLeft() const { return std::max(0, _levelTotalTiles - levelUsedTiles); }
    int totalTiles = 0;         // of the board in play
    int finishedLevelTiles = 0; // that were left when the task was done

    // Time, in seconds.

    int timeLeft() const { return _clock.secondsLeft(); }
    int timePlayed() const { return _clock.secondsPlayed(); }
    int levelTotalTime() const { return _levelTotalTime; }
    bool isInfinityTime() const { return _levelTotalTime == INFINITY_TIME; }
    int poiStage = 0; // of a point of interest, from 0
    /// The player has taken so many tiles; none when he can begin. By this pace the next limits are set.
    void makeMatch(int tiles);
    /// For developers.
    std::string matchTimesInfo() const;
    /// What a victory earns now.
    int coinAward() const;
    int coinsPerSec() const;

    // Points.

    int score = 0;
    int multiplier = 1;
    /// Of a pair, or of a tile that is left over. Answers with what it added. The points show at these places of the
    /// stage.
    int scoreUpdate(const std::vector<Point>& positions, bool usedBomb = false);
    void undoScore(int points);
    void updateFlowersScore(int points, const std::vector<Point>& positions = {});

    // Taps of this attempt, for the reports.

    int match_clicks = 0;
    int deselect_other_tile_clicks = 0; // on a free tile that does not match the selected one
    int deselect_clicks = 0;
    int empty_clicks = 0;
    int unselectable_clicks = 0;
    void sendClickStat(int levelNo);

    std::string activeHelper; // the booster at work; no other one is taken
    int helpersUsed = 0;      // on this board

    // The last end.

    struct End {
        int gateUnlockedNo = 0;         // -1 from a level's end until a gate opens
        bool allItemsCollected = false; // before it
        bool wasLevelPassed = false;    // the level had been won before
        bool wasZonePassed = false;
        int awardCoinsNo = 0;       // for the victory
        int totalAwardCoinsNo = 0;  // with those for the time that was left
        ChestItem chestItem;        // the chests show it, and then forget it
        bool gotNeededItem = false; // a house of the zone asks for it
    };
    End lastEnd;

    int gameSessionsCounter = 0; // levels begun in this run

    bool gameStarted() const { return _state == State::GAME; }
    bool mapStarted() const { return _state == State::MAP; }
    /// It lies above the level or the map, which stays on.
    bool storyStarted() const { return _isStoryOn; }
    // Each change is told to the sounds; a level or map that begins takes the music over from the story.
    void setGameStarted(bool isStarted) { setState(isStarted ? State::GAME : State::NONE, false); }
    void setMapStarted(bool isStarted);
    void setStoryStarted(bool isStarted) { setState(_state, isStarted); }

private:
    enum class State { NONE, GAME, MAP };

    EventSender& _dispatcher;
    State _state = State::NONE;
    bool _isStoryOn = false;
    int _levelNo = 0;
    int _stage = 0; // the chests that were open when the attempt's task was chosen
    bool _hasUnlimitedLamp = false;
    bool _hasEnded = false;
    bool _isVictoryKept = false;
    int _failsNo = 0; // attempts that were lost in this run
    int _levelTotalTiles = 0;
    GamePause _pause;
    AttemptClock _clock;
    int _levelTotalTime = INFINITY_TIME;
    MatchTimes _matchTimes;

    void setState(State state, bool isStoryOn);
    void startClock(int seconds);
    int timeLimit(const LevelVO& level) const;
    void tellStable();
    void scoreLeftovers();
    void keepVictory();
    void recordVictory();
    /// The whole board takes the player so many seconds, at his pace.
    GameEndVO recordEnd(const std::string& ending, const LevelVO& level, double timeToFinish);
    int starsOf(int levelNo) const;
    bool noteCloseLoss(const std::string& ending);
    static bool isNewcomer();
    void payCoins(int boardLevelNo);
    bool showsChests(const LevelVO& level);
    void reportEnd(const GameEndVO& end, int boardLevelNo, bool isClose, int tilesLeft);
    void savePoiTime(const std::string& ending, int poi, int timeToFinish) const;
    void tellScore(int points, const std::vector<Point>& positions, int countTiles, int percent, bool usedBomb);
};
