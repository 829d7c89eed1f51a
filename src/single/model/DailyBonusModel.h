#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "base/Static.h"
#include "codec/Value.h"
#include "controller/CallsMap.h"
#include "model/vos/DailyBonusVO.h"
#include "model/vos/RewardVO.h"
#include "service/Wait.h"

#include <deque>
#include <optional>
#include <string>
#include <vector>

/// A slot machine with one free turn a day, and a reward for each day in a row. The server decides what a turn brings.
class DailyBonusModel : public Owner, public Current<DailyBonusModel> {
public:
    static constexpr int MIN_LEVEL = 10; // that the player has won

    inline static Static<DailyBonusVO> DAILY_BONUS_CONFIG;
    /// Coins or "box" for each day in a row, and what boxes may hold; for players who have paid, and for the others.
    inline static Static<Value> DAILY_BONUS_REWARDS_BUYERS, DAILY_BONUS_REWARDS_NONBUYERS;

    // In how many pieces coins fly: the machine's, and those of each day for players who have paid and for the others.
    inline static Static<int> DAILY_BONUS_NUMBER_OF_COINS_FLY{10};
    inline static Static<std::vector<int>> DAILY_BONUS_NUMBER_OF_COINS_FLY_PER_DAY_BUERS{{1, 2, 3, 4, 5, 6, 7}};
    inline static Static<std::vector<int>> DAILY_BONUS_NUMBER_OF_COINS_FLY_PER_DAY_NONBUYERS{{1, 2, 3, 4, 5, 6, 7}};

    explicit DailyBonusModel(EventSender& dispatcher);

    /// From the server alone: without it there is no daily bonus.
    void loadDailyBonus(const Value& dailyBonus, const Value& sequentialBonus, const Value& streakTable);
    void forget();

    bool loaded() const { return _loaded; }
    static bool available();
    bool freeSpin() const { return _freeSpin && available(); }
    /// The wait for the free turn is over.
    void resetFreeSpin() { _freeSpin = true; }
    /// In seconds.
    int64_t getTimeToNextDailyBonus() const { return _wait.secondsLeft(); }

    // The days in a row, from 0.

    /// The machine comes up: boxes are packed anew, and a day can be ticked off.
    void updateConsecutiveDailyBous();
    const std::vector<Value>& getConsecutiveRewards() const { return _consecutiveSpinRewards; }
    int getSequentialDay() const { return _sequentialDay; }
    /// Today's; none beyond the last day.
    Value getSequentialReward() const { return rewardOf(_sequentialDay); }
    void switchSequentialDay();
    /// However often the machine is turned, one day passes while it is shown. False when there is none to tick off.
    bool tickOffDay();
    /// In how many pieces the day's coins fly.
    int gatFlyCoinsCount() const;

    // A turn.

    using OnAnswer = std::function<void(const DailyBonusVO::Row& row)>;
    /// The answer is the row that was won. All that it brings is the player's by then. Whoever asks while a turn is
    /// under way gets the answer to that one.
    void spinSlots(const Owner& owner, OnAnswer onAnswer, CallsMap::OnError onError);
    int spinAwardId() const { return _award ? _award->id : 0; }
    DailyBonusVO::Award award() const { return _award ? _award->award : DailyBonusVO::Award(); }
    /// The day's reward that the player has not seen yet, or none.
    Value sendRewardToServer();
    /// Nothing more will be shown: all has arrived, and the day is over.
    void settle();

private:
    struct Turn {
        Lifetime owner;
        OnAnswer onAnswer;
        CallsMap::OnError onError;
    };

    EventSender& _dispatcher;
    std::optional<Turn> _turn; // that the server has not answered yet
    bool _freeSpin = false;
    bool _loaded = false;
    Wait _wait; // for the free turn
    int _sequentialDay = 0;
    std::vector<Value> _consecutiveSpinRewards;
    std::optional<DailyBonusVO::Row> _award;

    std::deque<Value> _unseenRewards;
    bool _isDayDue = false;      // earned, but not ticked off
    bool _wasDaySwitched = true; // since the machine came up

    Value rewardOf(int day) const;
    void tick();
    bool onSpun(const Value& answer, const Value& reward);
    void takePrize() const;
    void takeDayReward(const Value& content);
    void reloadLives();
};
