#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "model/LevelPools.h"
#include "records/EglInfoVO.h"
#include "records/StatsContext.h"
#include "records/UserVO.h"

#include <map>
#include <optional>
#include <string>
#include <vector>

class Rndm;
struct GameEndVO;

/// The endless levels ("egl" in names and data) behind the last designed level. They come in sets that reuse designed
/// levels. Each victory pays coins and waters the set's tree on the map; three levels of a set also give a reward. The
/// levels of a set depend only on its seed, so a lost level is the same when the player tries again. When new designed
/// levels are released, the player has limited time to finish the set.
class EndGameLoopModel : public Owner, public Current<EndGameLoopModel> {
public:
    explicit EndGameLoopModel(EventSender& dispatcher);

    void loadGameData(const Value& data);
    /// Replaces the player's progress. Without a record the player begins with the first set.
    void loadData(const Value& record);

    // ---- levels

    /// Opens the start panel of the current level. A player without a life is told so, and gets the panel as soon as
    /// there is one.
    void openStartPanel();
    /// Starts the current level.
    void run();
    /// An endless level is being played.
    static bool isSetStarted();
    void startGame(int levelNo);
    void endGame(int levelNo, const std::string& ending, int score);
    void leaveLevel(const GameEndVO& end); // see `GameModel::leaveLevel`
    /// Identifies the level that is being played, for `restoreStoredVictory`. Returns none if it is not an endless
    /// level.
    static Value identifyCurrentLevel();
    /// Records a victory after a restart, if the game was closed before the end of the level was shown. `place` is the
    /// result of `identifyCurrentLevel`.
    void restoreStoredVictory(const Value& place, int score);
    /// The player's earlier attempts at the current level.
    AttemptVO attempt() const;

    // ---- current set. Levels count from 1. After the last victory, `currentLevel` is `totalLevels` + 1 until the next
    // set begins.

    bool isAvailable() const;
    int currentSet() const { return _completedSetCount + 1; }
    int currentLevel() const { return _currentLevel; }
    int totalLevels() const { return _levelSetRules.numLevels; }
    int levelsLeft() const { return totalLevels() - (_currentLevel - 1); }
    const std::vector<int>& rewardLevels() const { return _levelSetRules.rewardLevels; }
    const std::vector<Value>& rewards() const { return _levelSetRules.rewards; }
    /// The reward of the level that ended last, or none.
    const Value& levelRewards() const { return _levelRewards; }
    int winCoinReward() const;
    /// The start panel of the next level has to be opened when all animations on the map have ended.
    bool nextLevel() const { return _isNextLevelPanelDue; }
    /// A description of the current level for developers.
    std::string info() const;
    StatsContext::SpecialEvent eventStats() const;

    // ---- time limit, in seconds

    int64_t expireTime() const { return _expireTime; } // server time at which the set ends; -1 for no limit
    int expireTimeOut() const;                         // the time that is left; 0 without a limit
    /// Called when the map appears or disappears: a set whose time has run out ends only while the map is shown.
    void setMapActive(bool isActive);
    /// Removes the limit if the player has won all released levels.
    void checkToExpireRemove();

    // ---- settings

    /// Factor for the points that each star needs.
    static double scoreRequireMultiplier();
    bool showFlowerTime() const { return _settings.showFlowerTime; }
    /// Seconds until a panel with a reward closes by itself.
    int autoCloseTime() const { return _settings.autoCloseTime; }
    int numCoinsDrop() const { return std::max(1, _settings.numCoinsDrop); }
    /// Seconds for which the player sees the tree after it was watered.
    int afterWaterDelay() const { return _settings.afterWaterDelay; }
    bool showEndGameTutorial() const { return isAvailable() && currentSet() <= _settings.showEndGameTutorialForXSets; }
    bool showEndGameArrow() const { return isAvailable() && currentSet() <= _settings.showEndGameArrowForXSets; }

private:
    struct Settings {
        std::vector<EglInfoVO> info = {};
        double scoreRequireMultiplier = 1;
        bool showFlowerTime = false;
        int autoCloseTime = 0;
        int numCoinsDrop = 0;
        int afterWaterDelay = 0;
        int showEndGameTutorialForXSets = 0;
        int showEndGameArrowForXSets = 0;
        static void fields(auto&& field)
        {
            field("info", &Settings::info);
            field("scoreRequireMultiplier", &Settings::scoreRequireMultiplier);
            field("showFlowerTime", &Settings::showFlowerTime);
            field("autoCloseTime", &Settings::autoCloseTime);
            field("numCoinsDrop", &Settings::numCoinsDrop);
            field("afterWaterDelay", &Settings::afterWaterDelay);
            field("showEndGameTutorialForXSets", &Settings::showEndGameTutorialForXSets);
            field("showEndGameArrowForXSets", &Settings::showEndGameArrowForXSets);
        }
    };
    struct LevelHistory {
        bool isWon = false;
        int fails = 0;
        int closeFails = 0;
    };
    static constexpr int64_t NO_EXPIRY = -1;

    EventSender& _dispatcher;
    Settings _settings;
    LevelPools _levelPools;
    EglInfoVO _levelSetRules;

    int _currentLevel = 1;
    int _completedSetCount = 0;
    int32_t _seed = 0;
    bool _isLevelSetRunning = false; // the set was started and has not ended
    std::vector<LevelHistory> _history;
    int64_t _expireTime = NO_EXPIRY;

    bool _isLevelSetUnreported = false; // the server was not told of the set yet
    bool _isNextLevelPanelDue = false;
    int _taskNo = 0; // of the current level: 0 golden pair, 1 gems, 2 all tiles
    Value _levelRewards;
    bool _isMapActive = false;
    bool _isExpiryAlertPending = false; // the set's time has run out, and the player has still to be told on the map
    std::vector<double> _taskChances, _difficultyChances; // weights of the last random choice, for `info`

    void readRecord(const Value& record);
    void generateNewSet(bool increaseSet);
    void chooseLevelSetRules();
    using UnusedLevels = std::map<const std::vector<int>*, std::vector<int>>; // unused levels of each pool
    int chooseLevelAndTask();
    int takeUnusedLevel(int level, UnusedLevels& left, Rndm& generator);
    void store() const;
    LevelHistory& getLevelHistory(int level);

    void onLevelWon(int score, int boardLevelNo);
    void onLevelLost(const std::string& ending, int boardLevelNo);
    void reportReward(int giftNo, int boardLevelNo) const;
    void finishLevel();

    void updateLevelSetTime();
    void requestLevelSetExpireTime();
    void expireLevelSetIfDue();
};
