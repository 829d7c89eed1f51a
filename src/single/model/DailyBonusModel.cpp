/*
 * Takes the daily bonus from the server's configuration to the rewards of a spin. `loadDailyBonus`
 * fills the pay table, the cooldown and the day rewards. `spinSlots` sends a request, and its
 * answer gives the day's reward and the row that was won before the caller hears of it. Counting
 * the day is a separate step: the answer sets `_isNextDayEarned`, and `tryCompleteDay` turns that
 * into a new `_sequentialDay`. `updateConsecutiveDailyBous` has to run before a spin can earn a
 * day, since `_isDayCompleted` starts as true.
 */
#include "model/DailyBonusModel.h"

#include "events/ClockEvent.h"
#include "events/DailyBonusEvent.h"
#include "events/UserEvent.h"
#include "model/Awards.h"
#include "model/LivesModel.h"
#include "model/UserModel.h"
#include "services/DataReaders.h"
#include "services/GameSettings.h"
#include "services/StatsController.h"
#include "time/Random.h"
#include "tween/Tween.h"
#include "utils/Fields.h"

#include <algorithm>

static const DataReaders::TuningReader tuningReader{[](const Value& data) {
    DailyBonusModel::DAILY_BONUS_REWARDS_BUYERS = data["DAILY_BONUS_REWARDS_BUYERS"];
    DailyBonusModel::DAILY_BONUS_REWARDS_NONBUYERS = data["DAILY_BONUS_REWARDS_NONBUYERS"];
    // A key that is absent leaves the setting at its present value, whereas the two reward tables
    // above are assigned in any case.
    const auto read = [&data]<class T>(const char* key, Static<T>& setting) {
        if (data.has(key))
            setting = fromValue<T>(data[key]);
    };
    read("DAILY_BONUS_NUMBER_OF_COINS_FLY", DailyBonusModel::DAILY_BONUS_NUMBER_OF_COINS_FLY);
    read("DAILY_BONUS_NUMBER_OF_COINS_FLY_PER_DAY_BUYERS",
         DailyBonusModel::DAILY_BONUS_NUMBER_OF_COINS_FLY_PER_DAY_BUERS);
    read("DAILY_BONUS_NUMBER_OF_COINS_FLY_PER_DAY_NONBUYERS",
         DailyBonusModel::DAILY_BONUS_NUMBER_OF_COINS_FLY_PER_DAY_NONBUYERS);
}};
static const DataReaders::PlayerReader playerReader{
    DataReaders::EVENTS,
    [](const Value& answer) {
        DailyBonusModel::current().loadDailyBonus(answer["dailyBonus"], answer["sequential_daily_bonus"],
                                                  answer["isBuyer"] ? DailyBonusModel::DAILY_BONUS_REWARDS_BUYERS
                                                                    : DailyBonusModel::DAILY_BONUS_REWARDS_NONBUYERS);
    },
    [](const Value&) { DailyBonusModel::current().reset(); }};

namespace {

/// The rewards for all days. Each "box" gets random contents from the table.
std::vector<Value> buildDayRewards(const Value& table)
{
    std::vector<Value> rewards;
    const Value packages = table["box"]["packages"];
    for (const Value& day : table["daysRewards"].items())
        if (day == "box") {
            // With 4 packages the factor is 3.99, so a random number from 0 to 1 gives the places
            // 0 to 3, even at exactly 1. Without packages the factor is -0.01, and `std::max`
            // keeps the negative product away from the unsigned cast.
            const double place = Random::current().next() * (static_cast<double>(packages.size()) - 0.01);
            const Value package = packages[static_cast<size_t>(std::max(0.0, place))];
            // A missing package becomes an empty record instead of being left out, so that the
            // rewards after it keep their day.
            rewards.push_back(package.isRecord() ? package.copy() : Value::record());
        } else
            rewards.push_back(Value::record({{"coins", day.integer()}}));
    return rewards;
}

} // namespace

DailyBonusModel::DailyBonusModel(EventSender& dispatcher) : _dispatcher(dispatcher)
{
    listen(dispatcher, ClockEvent::SECOND_PASSED, &DailyBonusModel::updateFreeSpinCooldown);
}

// Leaves the day, its rewards and a pending spin alone, so a spin that is still on its way can be
// finished after a reload.
void DailyBonusModel::reset()
{
    _loaded = _freeSpin = false;
    _freeSpinCooldown = {};
}

void DailyBonusModel::loadDailyBonus(const Value& dailyBonus, const Value& sequentialBonus, const Value& streakTable)
{
    reset();
    _loaded = true;
    DailyBonusVO config = fromValue<DailyBonusVO>(dailyBonus["config"]);
    if (dailyBonus.isRecord()) {
        _freeSpin = static_cast<bool>(dailyBonus["freeSpin"]);
        _freeSpinCooldown = Countdown(dailyBonus["timeOut"].integer());
    }
    // The sequential bonus is read last and so overrides the free spin, the cooldown and the pay
    // table of the plain one.
    if (sequentialBonus.isRecord()) {
        config.payTable = fromValue<std::vector<DailyBonusVO::PayTableRow>>(sequentialBonus["paytable"]);
        _freeSpin = static_cast<bool>(sequentialBonus["spin"]);
        _isNextDayEarned = _isNextDayEarned && !_freeSpin; // a new free spin means that another day has begun
        if (!_isNextDayEarned) // otherwise the server is a day ahead, until `tryCompleteDay` counts the earned day
            _sequentialDay = std::max(0, static_cast<int>(sequentialBonus["sequential_spin"].integer()));
        _freeSpinCooldown = Countdown(sequentialBonus["cooldown"].integer());
        _consecutiveSpinRewards = buildDayRewards(streakTable);
    }
    DAILY_BONUS_CONFIG = config;
    _dispatcher.send(DailyBonusEvent::CURRENT_TIME_UPDATE);
}

bool DailyBonusModel::available()
{
    return UserModel::current().maxCompletedLevel() >= MIN_LEVEL;
}

void DailyBonusModel::updateFreeSpinCooldown()
{
    if (!_freeSpinCooldown.isRunning())
        return;
    // The free spin is set before the event is sent, so listeners find it in the same tick in
    // which the wait ends.
    if (_freeSpinCooldown.hasJustEnded())
        resetFreeSpin();
    _dispatcher.send(DailyBonusEvent::CURRENT_TIME_UPDATE);
}

void DailyBonusModel::updateConsecutiveDailyBous()
{
    _consecutiveSpinRewards =
        buildDayRewards(GameSettings::IS_BUYER ? DAILY_BONUS_REWARDS_BUYERS : DAILY_BONUS_REWARDS_NONBUYERS);
    // Allows the next answered spin to earn a day again.
    _isDayCompleted = false;
}

Value DailyBonusModel::rewardForDay(int day) const
{
    // A negative day turns into a huge number here, so it yields no reward, just like a day after
    // the last one.
    const auto place = static_cast<size_t>(day);
    return place < _consecutiveSpinRewards.size() ? _consecutiveSpinRewards[place] : Value();
}

void DailyBonusModel::switchSequentialDay()
{
    const int days = static_cast<int>(_consecutiveSpinRewards.size());
    // Stays on the last day: with 7 rewards, day 5 becomes 6, and 6 remains 6. Without rewards
    // `days - 1` is -1, and the outer `max` makes it 0.
    _sequentialDay = std::max(0, std::min(_sequentialDay + 1, days - 1));
}

bool DailyBonusModel::tryCompleteDay()
{
    // Reading and clearing the flag in one step makes a second call return false instead of
    // counting the day twice.
    if (!std::exchange(_isNextDayEarned, false))
        return false;
    _isDayCompleted = true;
    switchSequentialDay();
    return true;
}

int DailyBonusModel::gatFlyCoinsCount() const
{
    const std::vector<int>& counts = GameSettings::IS_BUYER ? *DAILY_BONUS_NUMBER_OF_COINS_FLY_PER_DAY_BUERS
                                                            : *DAILY_BONUS_NUMBER_OF_COINS_FLY_PER_DAY_NONBUYERS;
    const auto day = static_cast<size_t>(_sequentialDay);
    // With the default lists day 0 gives 1 and day 6 gives 7. A day beyond the list gets the
    // general number, and a setting of 0 or less still lets one picture fly.
    return std::max(1, day < counts.size() ? counts[day] : *DAILY_BONUS_NUMBER_OF_COINS_FLY);
}

/// If a spin is bought before the day of the last spin was counted, it gets the reward of the next day, because that
/// will be the current day when the answer arrives.
void DailyBonusModel::spinSlots(const Owner& owner, OnAnswer onAnswer, CallsMap::OnError onError)
{
    // The new callbacks are stored in any case. If there was an entry already, its request is
    // still running, and the answer will find the new callbacks because it looks them up only on
    // arrival.
    if (std::exchange(_pendingSpin, PendingSpin{owner.lifetime(), std::move(onAnswer), std::move(onError)}))
        return;
    const int lastDay = std::max(0, static_cast<int>(_consecutiveSpinRewards.size()) - 1);
    // If the day is 2 and the next one is earned, the reward is that of day 3. On the last day it
    // remains the last reward.
    const Value reward = _isNextDayEarned ? rewardForDay(std::min(_sequentialDay + 1, lastDay)) : getSequentialReward();
    CallsMap::current().spinSlots(
        *this, !_freeSpin, reward,
        [=, this](const Value& answer) {
            // Emptied before the callbacks run, so that they can begin another spin.
            const PendingSpin spin = *std::exchange(_pendingSpin, {});
            // Comes before the check of the owner, because the player gets the rewards even if
            // nobody is left to show them.
            const bool isKnown = onSpinResultReceived(answer, reward);
            if (spin.owner.hasEnded())
                skipRewardAnimations();
            else if (isKnown)
                spin.onAnswer(*_award);
            else
                spin.onError();
        },
        [this] {
            const PendingSpin spin = *std::exchange(_pendingSpin, {});
            // The server may have counted the spin although its answer was lost.
            _dispatcher.send(UserEvent::PLAYER_RECORD_OUTDATED);
            if (!spin.owner.hasEnded())
                spin.onError();
        });
}

/// Gives the results of a spin. Returns false if the pay table lacks the row that the server names.
bool DailyBonusModel::onSpinResultReceived(const Value& answer, const Value& reward)
{
    // Uses up the free spin, or charges the configured price if there was none.
    if (!std::exchange(_freeSpin, false))
        UserModel::current().applyServerCharge(DAILY_BONUS_CONFIG->spinCost, DAILY_BONUS_CONFIG->spinCostCurrency);
    _freeSpinCooldown = Countdown(answer["cooldown"].integer());
    giveDayReward(reward);
    // Spins earn a day only until `tryCompleteDay` has counted one; after that they earn none
    // until the panel opens again.
    _isNextDayEarned = !_isDayCompleted;
    const std::vector<DailyBonusVO::PayTableRow>& rows = DAILY_BONUS_CONFIG->payTable;
    // The search runs backwards, so if an id occurs twice, the later row counts.
    const auto row =
        std::find_if(rows.rbegin(), rows.rend(),
                     [id = answer["id"].integer()](const DailyBonusVO::PayTableRow& each) { return each.id == id; });
    // `_award` keeps its previous row in this case, while the charge and the day's reward above
    // remain in force.
    if (row == rows.rend() || row->combination.empty())
        return false;
    _award = *row;
    giveSpinReward();
    return true;
}

void DailyBonusModel::giveSpinReward() const
{
    const auto& [coins, helper] = _award->award;
    // A row with a helper is worth one piece of it, and its coins are ignored; only a row without
    // a helper pays coins.
    StatsController::current().awardStat(helper.empty() ? "coins" : helper, helper.empty() ? coins : 1, "daily_bonus");
    if (helper == DailyBonusVO::LIFE_REWARD)
        LivesModel::current().alterLives(1, true); // the server decides whether the player can have another life
    else if (!helper.empty())
        Awards::giveReward({.helpers = {{helper, 1}}});
    else
        Awards::giveReward({.coins = coins});
}

void DailyBonusModel::giveDayReward(const Value& content)
{
    if (content.isNone())
        return;
    // Queued for display only. The reward itself is given just below, and `sendRewardToServer`
    // hands out the queue from its front.
    _unseenRewards.push_back(content);
    const RewardVO reward = RewardVO::read(content);
    Awards::giveReward(reward);
    StatsController& reports = StatsController::current();
    if (reward.coins > 0)
        reports.sequentialRewardStat("coins", reward.coins);
    if (const int lives = reward.lives + reward.unlimitedLives; lives > 0) {
        later(1.5, &DailyBonusModel::reloadLives); // the server may limit the lives
        reports.sequentialRewardStat("lives", lives);
    }
    for (const auto& [name, amount] : reward.helpers)
        reports.sequentialRewardStat(name, amount);
}

Value DailyBonusModel::sendRewardToServer()
{
    if (_unseenRewards.empty())
        return {};
    const Value shown = _unseenRewards.front();
    _unseenRewards.pop_front();
    return shown;
}

void DailyBonusModel::reloadLives()
{
    LivesModel::current().getLives();
}

void DailyBonusModel::skipRewardAnimations()
{
    // Drops only what was still to be shown, since `giveDayReward` has already given these
    // rewards.
    _unseenRewards.clear();
    tryCompleteDay();
    Awards::landAllCoinsAndLives();
}
