#pragma once

#include "base/Current.h"
#include "base/Static.h"
#include "model/LevelPools.h"
#include "model/LiveOpsCalendar.h"
#include "model/vos/LevelVO.h"
#include "model/vos/UserVO.h"

#include <optional>

struct LiveOpRewardInit;
struct ScreenEvent;

/// The live event whose map is open, and its levels. They are drawn by the event's seed from the designed ones, so that
/// each step meets the same level and task again whenever it is tried.
///
/// In a journey a level that is not won leads back to the first one of its stage. That is booked when the level begins,
/// so that it also holds for whoever ends the program in between.
class LiveOpsModel : public LiveOpsCalendar, public Current<LiveOpsModel> {
public:
    explicit LiveOpsModel(EventSender& dispatcher);

    void loadGameData(const Value& gameData);

    // The event.

    /// None while no event's map is open.
    LiveOpVO* currentOpVO() const { return _op.get(); }
    /// Another event is taken only when there is none.
    void setCurrentOpVO(LiveOpVO* op);
    int currentStage() const { return _stage; }
    /// Leads to the map of the event's present stage.
    void openEvent(int eventId);
    /// The last level was won: opens the panel that says so. The event is no longer the current one.
    void finishOp();
    /// Whether the current event's time has run out. Then its panel comes.
    bool checkTimeOut(bool showPanel = true) const;
    int64_t getTimeToExp() const { return _op ? _op->timeToOut() : 0; }

    int totalLevels() const { return _op ? _op->levelsNo() : 0; }
    int maxCompletedLevel() const { return _op ? _op->maxCompletedLevel() : 0; }
    int nextLevelNo() const { return maxCompletedLevel() + 1; }
    /// For each level that is won.
    int passLevelCoins() const;
    /// Levels count from 1 in each stage.
    bool shouldBeLevelNoReset() const;
    // So counted on the open map: the one that was tapped last, and how many there are.
    inline static Static<int> CURRENT_LEVEL_INDEX{0}, CURRENT_LEVEL_AMOUNT{0};

    // The level that is next, or being played.

    /// Draws it. False when there is none to draw.
    bool generateCurrentLevel();
    const LevelVO* currentLevelVO() const;
    int currentTask() const { return _task; } // 0 a golden pair, 1 gems, 2 all tiles
    /// None before it was drawn.
    const LiveOpLevelVO* currentLevelData() const { return _op ? _op->level(_levelId) : nullptr; }
    /// As the player sees it.
    int currentLevelNo() const;
    bool isCurrentLevelFirst() const;
    /// To which one a journey falls back.
    int resetToLevel() const;
    /// To lose or leave this level would put the player back to the first one of its stage.
    static bool showResetWarning();

    /// A level of an event is being played.
    static bool isActive();
    void runEvent();
    void startGame(int levelNo);
    /// The board is made.
    void startAttempt(bool isEasyModeCandidate);
    void endGame(int levelNo, const std::string& ending, int score);
    /// Of the level that is being played; none when it is not an event's.
    static Value placeOfLevel();
    /// The level at this place was won, and the device ended the game before the level did.
    void claimVictory(const Value& place, int score);

    /// The level whose chest was won and not opened; -1 for none. What is in it is the player's already.
    int currentChestLevelId = -1;
    /// The player has left it, or the game was ended before he took what was in it.
    static std::optional<LiveOpRewardInit> unopenedChest();
    static void forgetChest();

    // For the difficulty of the board, and for reports.

    /// How the player did at its next level.
    AttemptVO formatAttempt() const;
    int currentStep() const { return _step; }
    std::string currentTasksForStat() const;
    PlayState::Event playState() const;

private:
    Ref<LiveOpVO> _op;
    int _stage = 1;
    int _step = 0;
    int _levelId = 0; // its place in the event
    int _levelNo = 0; // the designed one's
    int _task = 0;
    LevelPools _pools;
    Value _segments, _settings;

    void loadSegments() const;
    void onLoaded() override;
    void onScreenShown(const ScreenEvent& event);
    bool isOpened(int eventId) const override;
    /// The rows for the event and the player's tier.
    std::vector<Value> settings() const;
    void payEntry(int levelNo) const;
    void bookVictory(const LiveOpLevelVO& level, int score, int boardLevelNo);
    void bookLoss(const LiveOpLevelVO& level, const std::string& ending, bool isClose, int boardLevelNo);
    void rememberChest(const LiveOpLevelVO& level) const;
    static void award(const Value& reward);
    void finishEvent();
    void leaveLevel(const std::string& ending) const;
};
