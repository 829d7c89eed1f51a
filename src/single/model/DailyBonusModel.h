#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "base/Static.h"
#include "codec/Value.h"
#include "model/vos/RewardVO.h"
#include "records/DailyBonusVO.h"
#include "service/Countdown.h"
#include "services/CallsMap.h"

#include <deque>
#include <optional>
#include <string>
#include <vector>

/// The daily bonus: a slot machine with one free spin a day, and a reward for each consecutive day. The server decides
/// the result of each spin.
class DailyBonusModel : public Owner, public Current<DailyBonusModel> {
public:
    static constexpr int MIN_LEVEL = 10; // the daily bonus is available after this level was won

    inline static Static<DailyBonusVO> DAILY_BONUS_CONFIG;
    /// The rewards for consecutive days (coins or "box") and the possible contents of boxes, for players who have
    /// bought something and for all others.
    inline static Static<Value> DAILY_BONUS_REWARDS_BUYERS, DAILY_BONUS_REWARDS_NONBUYERS;

    // How many coin pictures fly to the purse: for a spin, and for each consecutive day of players who have bought
    // something and of all others.
    inline static Static<int> DAILY_BONUS_NUMBER_OF_COINS_FLY{10};
    inline static Static<std::vector<int>> DAILY_BONUS_NUMBER_OF_COINS_FLY_PER_DAY_BUERS{{1, 2, 3, 4, 5, 6, 7}};
    inline static Static<std::vector<int>> DAILY_BONUS_NUMBER_OF_COINS_FLY_PER_DAY_NONBUYERS{{1, 2, 3, 4, 5, 6, 7}};

    explicit DailyBonusModel(EventSender& dispatcher);

    /// Reads the server's answer. Without the server there is no daily bonus.
    void loadDailyBonus(const Value& dailyBonus, const Value& sequentialBonus, const Value& streakTable);
    void reset();

    bool loaded() const { return _loaded; }
    static bool available();
    bool freeSpin() const { return _freeSpin && available(); }
    /// Called when the wait for the free spin is over.
    void resetFreeSpin() { _freeSpin = true; }
    /// In seconds.
    int64_t getTimeToNextDailyBonus() const { return _freeSpinCooldown.secondsLeft(); }

    // ---- consecutive days, counted from 0

    /// Called when the panel opens: chooses new contents for the boxes, and allows `tryCompleteDay` to count a day.
    void updateConsecutiveDailyBous();
    const std::vector<Value>& getConsecutiveRewards() const { return _consecutiveSpinRewards; }
    int getSequentialDay() const { return _sequentialDay; }
    /// The reward of the current day; none after the last one.
    Value getSequentialReward() const { return rewardForDay(_sequentialDay); }
    void switchSequentialDay();
    /// Moves on to the next day after a spin. Returns false if that was done already: each time the panel opens, only
    /// the first spin counts.
    bool tryCompleteDay();
    /// How many coin pictures fly for the reward of the current day.
    int gatFlyCoinsCount() const;

    // ---- spins

    using OnAnswer = std::function<void(const DailyBonusVO::PayTableRow& row)>;
    /// Asks the server for a spin. `onAnswer` gets the row that was won; its rewards were given by then. If the server
    /// has not answered the last spin yet, no new one begins, and the new callbacks get that answer.
    void spinSlots(const Owner& owner, OnAnswer onAnswer, CallsMap::OnError onError);
    int spinAwardId() const { return _award ? _award->id : 0; }
    DailyBonusVO::Award award() const { return _award ? _award->award : DailyBonusVO::Award(); }
    /// Takes a reward for a consecutive day that has still to be shown, or returns none. Despite the name nothing is
    /// sent: the server learns of the reward with the spin.
    Value sendRewardToServer();
    /// Ends the daily bonus without further animations: counts the day, and lands all coins and lives.
    void skipRewardAnimations();

private:
    struct PendingSpin {
        Lifetime owner;
        OnAnswer onAnswer;
        CallsMap::OnError onError;
    };

    EventSender& _dispatcher;
    std::optional<PendingSpin> _pendingSpin; // the spin that the server has not answered yet
    bool _freeSpin = false;
    bool _loaded = false;
    Countdown _freeSpinCooldown;
    int _sequentialDay = 0;
    std::vector<Value> _consecutiveSpinRewards;
    std::optional<DailyBonusVO::PayTableRow> _award;

    std::deque<Value> _unseenRewards;
    bool _isNextDayEarned = false; // a spin has earned the next day, and `tryCompleteDay` was not called yet
    bool _isDayCompleted = true;   // the current day was already counted since the panel was opened

    Value rewardForDay(int day) const;
    void updateFreeSpinCooldown();
    bool onSpinResultReceived(const Value& answer, const Value& reward);
    void giveSpinReward() const;
    void giveDayReward(const Value& content);
    void reloadLives();
};
