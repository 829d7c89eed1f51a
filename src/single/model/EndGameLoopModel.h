#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "controller/PlayState.h"
#include "model/LevelPools.h"
#include "model/vos/EglInfoVO.h"
#include "model/vos/UserVO.h"

#include <map>
#include <optional>
#include <string>
#include <vector>

class Rndm;

/// The road that goes on for ever behind the last designed level, in sets of known levels. Each victory pays coins and
/// waters the set's tree; three levels of a set carry a gift.
///
/// A set is made of its seed alone: the levels before the present one are drawn again each time, so that a lost level
/// comes back as it was. When new designed levels are out, the player has some time to finish the set.
class EndGameLoopModel : public Owner, public Current<EndGameLoopModel> {
public:
    explicit EndGameLoopModel(EventSender& dispatcher);

    void loadGameData(const Value& data);
    /// Takes the place of all that was known of the loop; none gives the first set.
    void loadData(const Value& record);

    // Levels.

    /// Shows what comes next. Who has no life hears so, and sees it as soon as there is one.
    void openStartPanel();
    void run();
    /// A level of a set is being played.
    static bool isSetStarted();
    void startGame(int levelNo);
    void endGame(int levelNo, const std::string& ending, int score);
    /// Of the level that is being played; none when it is not of a set.
    static Value placeOfLevel();
    /// The level at this place was won, and the device ended the game before the level did.
    void claimVictory(const Value& place, int score);
    /// How the player did at the present level.
    AttemptVO attempt() const;

    // The set. Levels count from 1; after the last one the number is one higher, until the next set begins.

    bool isAvailable() const;
    int currentSet() const { return _completeSets + 1; }
    int currentLevel() const { return _currentLevel; }
    int totalLevels() const { return _info.numLevels; }
    int levelsLeft() const { return totalLevels() - (_currentLevel - 1); }
    const std::vector<int>& rewardLevels() const { return _info.rewardLevels; }
    const std::vector<Value>& rewards() const { return _info.rewards; }
    /// The gift of the level that ended last, or none.
    const Value& levelRewards() const { return _levelRewards; }
    int winCoinReward() const;
    /// The next level is to be shown when the map has come to rest.
    bool nextLevel() const { return _nextLevel; }
    /// For developers.
    std::string info() const;
    PlayState::Event playState() const;

    // The time that is left, in seconds.

    int64_t expireTime() const { return _expireTime; } // of the server; -1 for none
    int expireTimeOut() const;
    /// The set ends while the map is shown, or when the player comes back to it.
    void setMapActive(bool isActive);
    /// The player has caught up with the designed levels.
    void checkToExpireRemove();

    // How it is played and shown.

    /// Of the points for each star.
    static double scoreRequireMultiplier();
    bool showFlowerTime() const { return _tuning.showFlowerTime; }
    int autoCloseTime() const { return _tuning.autoCloseTime; } // seconds; of all gifts that are shown
    int numCoinsDrop() const { return std::max(1, _tuning.numCoinsDrop); }
    int afterWaterDelay() const { return _tuning.afterWaterDelay; }
    bool showEndGameTutorial() const { return isAvailable() && currentSet() <= _tuning.showEndGameTutorialForXSets; }
    bool showEndGameArrow() const { return isAvailable() && currentSet() <= _tuning.showEndGameArrowForXSets; }

private:
    struct Tuning {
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
            field("info", &Tuning::info);
            field("scoreRequireMultiplier", &Tuning::scoreRequireMultiplier);
            field("showFlowerTime", &Tuning::showFlowerTime);
            field("autoCloseTime", &Tuning::autoCloseTime);
            field("numCoinsDrop", &Tuning::numCoinsDrop);
            field("afterWaterDelay", &Tuning::afterWaterDelay);
            field("showEndGameTutorialForXSets", &Tuning::showEndGameTutorialForXSets);
            field("showEndGameArrowForXSets", &Tuning::showEndGameArrowForXSets);
        }
    };
    struct Played {
        bool isWon = false;
        int fails = 0;
        int closeFails = 0;
    };
    static constexpr int64_t NEVER = -1;

    EventSender& _dispatcher;
    Tuning _tuning;
    LevelPools _pools;
    EglInfoVO _info; // of the present set

    int _currentLevel = 1;
    int _completeSets = 0;
    int32_t _seed = 0;
    bool _isActive = false; // it has begun and still runs
    std::vector<Played> _history;
    int64_t _expireTime = NEVER;

    bool _isNewSet = false; // the server has not heard of it
    bool _nextLevel = false;
    int _task = 0; // of the present level
    Value _levelRewards;
    bool _isMapActive = false;
    bool _isEndUntold = false; // the time for the set has run out, which the player hears on the map
    std::vector<double> _taskChances, _difficultyChances; // that were drawn with last

    void readRecord(const Value& record);
    void generateNewSet(bool increaseSet);
    void chooseInfo();
    using Left = std::map<const std::vector<int>*, std::vector<int>>; // of each pool
    int generateLevel();
    int drawLevel(int level, Left& left, Rndm& generator);
    void store() const;
    Played& played(int level);

    void onWon(int score, int boardLevelNo);
    void onLost(const std::string& ending, int boardLevelNo);
    void reportGift(int giftNo, int boardLevelNo) const;
    void onEnd();

    void tick();
    void requestExpire();
    void expireIfDue();
};
