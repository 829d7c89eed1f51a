#pragma once

#include "base/Current.h"
#include "base/Static.h"
#include "model/LevelPools.h"
#include "model/LiveOpsCalendar.h"
#include "model/vos/LevelVO.h"
#include "records/UserVO.h"

#include <optional>

struct GameEndVO;
struct LiveOpRewardInit;
struct ScreenEvent;

/// The live event whose map is open, and its levels. Each of them is a designed level that is chosen with the event's
/// seed, so the player gets the same level and task again after a loss. In "training" events, a player who does not win
/// a level goes back to the first one of its stage. That is recorded when the level begins, so that closing the game
/// does not avoid it.
class LiveOpsModel : public LiveOpsCalendar, public Current<LiveOpsModel> {
public:
    explicit LiveOpsModel(EventSender& dispatcher);

    void loadGameData(const Value& gameData);

    /// nullptr while no event's map is open.
    LiveOpVO* currentOpVO() const { return _currentOp.get(); }
    /// Sets the current event, or clears it if `op` is nullptr. Does nothing if another event is set.
    void setCurrentOpVO(LiveOpVO* op);
    int currentStage() const { return _stage; }
    void openEvent(int eventId);
    /// Called after the last level was won: opens the panel for the victory and clears the current event.
    void finishOp();
    /// Returns true if the current event's time has run out. With `showPanel`, also opens the panel for that.
    bool checkTimeOut(bool showPanel = true) const;
    int64_t getTimeToExp() const { return _currentOp ? _currentOp->timeToOut() : 0; }

    int totalLevels() const { return _currentOp ? _currentOp->levelCount() : 0; }
    int maxCompletedLevel() const { return _currentOp ? _currentOp->maxCompletedLevel() : 0; }
    int nextLevelNo() const { return maxCompletedLevel() + 1; }
    int passLevelCoins() const;
    /// The player sees level numbers that count from 1 in each stage.
    bool shouldBeLevelNoReset() const;
    // For the current stage of the open map: the number of the level that the player has tapped last, and how many
    // levels there are.
    inline static Static<int> CURRENT_LEVEL_INDEX{0}, CURRENT_LEVEL_AMOUNT{0};

    /// Chooses the designed level and the task. Returns false if there is no next level.
    bool generateCurrentLevel();
    const LevelVO* currentLevelVO() const;
    int currentTask() const { return _taskNo; } // 0: golden pair, 1: gems, 2: all tiles
    /// nullptr until the level was chosen.
    const LiveOpLevelVO* currentLevelData() const { return _currentOp ? _currentOp->level(_eventLevelId) : nullptr; }
    /// The level's number as the player sees it.
    int currentLevelNo() const;
    bool isCurrentLevelFirst() const;
    /// The level to which the player of a "training" event goes back after a loss.
    int resetToLevel() const;
    /// The player would go back to the first level of the stage by losing or leaving the current level.
    static bool showResetWarning();

    /// A level of an event is being played.
    static bool isActive();
    void runEvent();
    void startGame(int levelNo);
    /// Called when the board is created. Records the time, which later decides about easy deals.
    void startAttempt(bool isEasyModeCandidate);
    void endGame(int levelNo, const std::string& ending, int score);
    void leaveLevel(const GameEndVO& end) const; // see `GameModel::leaveLevel`
    /// Identifies the level that is being played, for `restoreStoredVictory`. Returns none if it belongs to no event.
    static Value identifyCurrentLevel();
    /// Records a victory after a restart, if the game was closed before the end of the level was shown. `place` is the
    /// result of `identifyCurrentLevel`.
    void restoreStoredVictory(const Value& place, int score);

    /// The level whose chest was won and not opened yet; -1 for none. The player already has its contents.
    int currentChestLevelId = -1;
    /// A chest that the player has won and never opened, for example because the game was closed.
    static std::optional<LiveOpRewardInit> unopenedChest();
    static void removeUnopenedChest();

    /// The player's earlier attempts at the next level.
    AttemptVO formatAttempt() const;
    int currentStep() const { return _currentStep; }
    std::string currentTasksForStat() const;
    StatsContext::SpecialEvent eventStats() const;

private:
    Ref<LiveOpVO> _currentOp;
    int _stage = 1;
    int _currentStep = 0;
    int _eventLevelId = 0;    // number of the chosen level in the event
    int _designedLevelNo = 0; // the level of the worlds whose board is played in that event's level
    int _taskNo = 0;
    LevelPools _levelPools;
    Value _rigSegments, _settingsByCategory;

    void loadRigSegments() const;
    void onEventsLoaded() override;
    void onScreenShown(const ScreenEvent& event);
    bool isOpened(int eventId) const override;
    /// The rows of game data for the event's category and tier.
    std::vector<Value> currentEventSettings() const;
    void payForAttempt(int levelNo) const;
    void recordVictory(const LiveOpLevelVO& level, int score, int boardLevelNo);
    void recordLoss(const LiveOpLevelVO& level, const std::string& ending, bool isClose, int boardLevelNo);
    void storeUnopenedChest(const LiveOpLevelVO& level) const;
    void completeCurrentEvent();
};
