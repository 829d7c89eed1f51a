/*
 * Derives the state of the subscription from one value, its end in server time. That end comes
 * from the server's answer through `setActive`, from the device through `resume`, or from a
 * purchase through `onSubscriptionBought`. While it lies ahead, the coin factor and the lamp are
 * switched on, and `setActive` may also give the daily gift. The clock event calls
 * `updateTimeLeft`, which withdraws both benefits when the time is over. The table of benefits has
 * to be loaded before the player's data, because `setActive` and `resume` treat an empty table as
 * no subscription.
 */
#include "model/SubscriptionModel.h"

#include "events/ClockEvent.h"
#include "events/MapEvent.h"
#include "events/SubscriptionEvent.h"
#include "managers/LangManager.h"
#include "managers/ScreensManager.h"
#include "managers/StorageManager.h"
#include "model/LiveOpsModel.h"
#include "model/LivesModel.h"
#include "model/ProductsModel.h"
#include "model/UserModel.h"
#include "service/ServerClock.h"
#include "services/CallsMap.h"
#include "services/Context.h"
#include "services/DataReaders.h"
#include "services/MapQueue.h"
#include "services/ScreensMap.h"
#include "services/StatsController.h"
#include "utils/StringUtil.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int SECONDS_PER_HOUR = 3600, SECONDS_PER_DAY = 24 * SECONDS_PER_HOUR;

const DataReaders::TablesReader tablesReader{
    [](const Value& data) { SubscriptionModel::current().loadData(data["USER_DEAL_SUBSCRIPTION"]); }};
// Only the server's answer can lead to a gift. The stored record supplies just the end time that
// `setEndTime` has written.
const DataReaders::PlayerReader playerReader{
    DataReaders::OFFERS, [](const Value& answer) { SubscriptionModel::current().setActive(answer["subscription"]); },
    [](const Value& stored) {
        SubscriptionModel::current().resume(stored[SubscriptionModel::END_TIME_KEY].integer());
    }};

/// The length of the subscription that the store sells.
int offeredSubscriptionDays()
{
    const auto products = ProductsModel::current().subscriptionProducts();
    // Rounds to the nearest day, so that a length just short of full days is not cut: 604000
    // seconds are 6.99 days and give 7, where an integer division would give 6. Without a product
    // the result is 0.
    return products.empty()
               ? 0
               : static_cast<int>(std::lround(products.front()->award.subscription / double{SECONDS_PER_DAY}));
}

} // namespace

SubscriptionModel::SubscriptionModel(EventSender& dispatcher) : _dispatcher(dispatcher)
{
    listen(dispatcher, ClockEvent::SECOND_PASSED, &SubscriptionModel::updateTimeLeft);
}

void SubscriptionModel::loadData(const Value& table)
{
    // Data without this table leaves the benefits as they are.
    if (table.isNone())
        return;
    // Emptied first, so that a benefit which the new table lacks or has switched off does not
    // survive.
    _benefits.clear();
    for (const Value& row : table["awards"].items())
        if (const auto benefit = fromValue<SubscriptionAwardVO>(row); benefit.enabled)
            _benefits[benefit.id] = benefit;
    _fallingCoinIconCount = static_cast<int>(table["coinsDrop"].integer());
    _fallingLifeIconCount = static_cast<int>(table["livesDrop"].integer());
}

void SubscriptionModel::setActive(const Value& subscription)
{
    // The server sends a duration, which becomes a point in time here: at 1000 with 500 seconds
    // left, the end is 1500.
    const int64_t now = ServerClock::current().now(), left = _benefits.empty() ? 0 : subscription["expire"].integer();
    setEndTime(now + left);
    // With nothing left the end equals the current time rather than 0. `updateTimeLeft` therefore
    // passes its first check, withdraws the benefits and informs the listeners.
    if (left <= 0)
        return updateTimeLeft();
    applyBenefits();
    // A positive `cooldown` is the time until the next gift: 600 makes it due at now + 600. With 0
    // a gift is due now, and the one after it follows when the configured interval has passed.
    const int64_t wait = subscription["cooldown"].integer();
    StorageManager::current().getUserData().set(
        NEXT_GIFT_TIME_KEY, now + (wait > 0 ? wait : Context::config()["SUBSCRIPTION_GIFT_COOLDOWN"].integer()));
    // A record without `gifts` does not prevent the gift; only a field that is there and counts as
    // false does.
    if (wait > 0 || (subscription.has("gifts") && !subscription["gifts"]))
        return; // `showAwarding` stays, since today's gift may not have been shown yet
    // Must be set before `giveDailyAward`, which decides by it whether coins and lives land at
    // once.
    showAwarding = !LiveOpsModel::current().currentOpVO(); // no animation on the map of a live event
    giveDailyAward();
    MapQueue::current().showWhenIdle([this] { showDailyGift(); }); // when all panels are closed
}

/// Gives no gift, because only the server knows whether one is due.
void SubscriptionModel::resume(int64_t end)
{
    // Not written back, since the value comes from the device's record. If the end has already
    // passed, `updateTimeLeft` resets it to 0.
    _subscriptionEndTime = _benefits.empty() ? 0 : end;
    if (isActive())
        applyBenefits();
    updateTimeLeft();
}

void SubscriptionModel::setEndTime(int64_t end)
{
    _subscriptionEndTime = end;
    StorageManager::current().getUserData().set(END_TIME_KEY, end);
    // Written out at once, so that `resume` finds the new end after a restart.
    StorageManager::current().flushData();
}

void SubscriptionModel::onSubscriptionBought(const ProductVO& product)
{
    if (isActive()) {
        // Adds to the old end, not to the current time, so the player keeps what is left: an end
        // of 5000 and a product of 1000 seconds give 6000. This path gives no gift and no extra
        // time.
        setEndTime(_subscriptionEndTime + product.award.subscription);
        return updateTimeLeft();
    }
    // Builds the same kind of record as the server sends, so that a new subscription takes the
    // usual path. The `cooldown` of 0 makes the first gift due immediately, and `gifts` is one per
    // day: 604800 seconds give 7.
    setActive(
        Value::record({{"expire", product.award.subscription + Context::config()["SUBSCRIPTION_PRESENT"].integer()},
                       {"cooldown", 0},
                       {"gifts", product.award.subscription / SECONDS_PER_DAY}}));
}

/// Shows the daily gift if the map is open. Otherwise the map does that when it opens.
void SubscriptionModel::showDailyGift() const
{
    if (ScreensManager::current().currentScreenName() == ScreensMap::MAP_SCREEN)
        _dispatcher.send(MapEvent::CHECK_SUBSCRIPTION_AWARD);
}

void SubscriptionModel::applyBenefits()
{
    const auto multiplier = _benefits.find(SubscriptionAwardVO::VICTORY_COINS_ID);
    // Without this benefit the factor is 1, which leaves the coins of a victory unchanged.
    _coinsMultiplier = multiplier == _benefits.end() ? 1 : multiplier->second.quantity;
    _hasUnlimitedLamp = _benefits.contains(SubscriptionAwardVO::LAMP);
}

/// Gives the daily gift and tells the server. With `showAwarding`, its coins and lives land after the animation on the
/// map.
void SubscriptionModel::giveDailyAward() const
{
    // Both keys exist from the start, so the report to the server has them even if the table
    // grants no coins or no lives.
    const Value gift = Value::record({{"coins", Value::record()}, {"lives", Value::record()}});
    const int days = offeredSubscriptionDays();
    for (const auto& [id, benefit] : _benefits) {
        const auto report = [days](const char* type, const char* currency, int value) {
            StatsController::current().awardSubscriptionStat(type, currency, value, days);
        };
        if (id == SubscriptionAwardVO::COINS) {
            gift.set("coins", benefit.quantity);
            UserModel::current().earnCoins(benefit.quantity, true);
            if (!showAwarding)
                UserModel::current().landCoins(benefit.quantity);
            report("coins_per_day_subscribe", UserModel::COINS_CURRENCY, benefit.quantity);
        } else if (id == SubscriptionAwardVO::LIVES) {
            gift.set("lives", Value::record({{"type", "count"}, {"amount", benefit.quantity}}));
            LivesModel::current().earnLives(benefit.quantity);
            if (!showAwarding)
                LivesModel::current().landLives(benefit.quantity);
            report("lives_per_day_subscribe", UserModel::LIVES, benefit.quantity);
        } else if (id == SubscriptionAwardVO::VICTORY_COINS_ID) {
            // This benefit and the lamp are only counted in the statistics here. `applyBenefits`
            // has already switched them on.
            report("more_coin_reward_subscribe", "doubleCoins", benefit.quantity);
        } else if (id == SubscriptionAwardVO::LAMP) {
            report("lamp_subscribe", "helper", 1);
        }
    }
    CallsMap::current().subscriptionAward(gift);
}

int SubscriptionModel::expireTme() const
{
    return static_cast<int>(ServerClock::current().secondsUntil(_subscriptionEndTime));
}

void SubscriptionModel::updateTimeLeft()
{
    // 0 means that there is no subscription, so no event is sent each second for players without
    // one.
    if (_subscriptionEndTime == 0)
        return;
    if (!isActive()) {
        // The next tick stops at the check above, so the end is announced once.
        _subscriptionEndTime = 0;
        _hasUnlimitedLamp = false;
        _coinsMultiplier = 1;
    }
    _dispatcher.send(SubscriptionEvent::CURRENT_TIME_UPDATE);
}

SubscriptionModel::TimeLeft SubscriptionModel::timeLeft() const
{
    const int left = expireTme();
    if (left <= 0)
        return {"0"};
    const auto inUnits = [](int count, const char* one, const char* several) -> TimeLeft {
        return {std::to_string(count),
                StringUtil::trim(LangManager::current().getLang(count == 1 ? one : several, ""))};
    };
    // Days are rounded down: 2 days and 23 hours show as 2.
    if (const int days = left / SECONDS_PER_DAY; days > 0)
        return inUnits(days, "panel_allsales_day", "panel_allsales_days");
    // Hours are rounded to the nearest: 5400 seconds give (5400 + 1800) / 3600 = 2, and 5399 give
    // 1. Just below a full day this shows 24 hours.
    if (left >= SECONDS_PER_HOUR)
        return inUnits((left + SECONDS_PER_HOUR / 2) / SECONDS_PER_HOUR, "panel_allsales_hour", "panel_allsales_hours");
    return {StringUtil::formatTime(left)};
}
