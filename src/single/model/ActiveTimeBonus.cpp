/*
 * Measures active play in steps of one second and turns a full measure into coins. While the timer
 * runs, each tick raises `_progress` from 0 towards 1; idleness or an uncounted screen stops it,
 * and a touch starts it again. At 1 the server is asked for the bonus, and either answer leads
 * back to `restart`. While the feature is switched off, `restart` returns at once, so neither
 * timer nor touch listener exists.
 */
#include "model/ActiveTimeBonus.h"

#include "display/Container.h"
#include "events/OpenAlertEvent.h"
#include "events/UserEvent.h"
#include "managers/ScreensManager.h"
#include "model/UserModel.h"
#include "services/CallsMap.h"
#include "services/Context.h"
#include "services/ScreensMap.h"
#include "services/StatsController.h"
#include "touch/Touch.h"

#include <algorithm>

ActiveTimeBonus::ActiveTimeBonus(EventSender& dispatcher) : _dispatcher(dispatcher)
{
    listen(dispatcher, UserEvent::USER_LOADED, &ActiveTimeBonus::restart);
}

bool ActiveTimeBonus::isTimeCounted() const
{
    return ScreensManager::current().currentScreenName() != ScreensMap::START_SCREEN && Context::isOnline();
}

int ActiveTimeBonus::activeTimeLeft() const
{
    return static_cast<int>(Context::config()["ACTIVE_TIME_DURATION"].number() * (1 - _progress));
}

void ActiveTimeBonus::restart()
{
    if (!ENABLE_ACTIVE_TIME_AWARD)
        return;
    // Reset before the timer stops, because stopping also notifies the map.
    _progress = _progressAtLastTouch = 0;
    stopActiveTimer();
    unlisten(Context::root(), TouchEvent::TOUCH, &ActiveTimeBonus::onTouch);
    listen(Context::root(), TouchEvent::TOUCH, &ActiveTimeBonus::onTouch);
    // If time does not count yet, the first touch that counts starts the timer.
    if (isTimeCounted())
        _timer = repeat(1000ms, &ActiveTimeBonus::advanceProgress);
}

void ActiveTimeBonus::stopActiveTimer()
{
    _timer.stop();
    notifyMapOfProgress();
}

void ActiveTimeBonus::onTouch()
{
    if (!isTimeCounted())
        return;
    _progressAtLastTouch = _progress;
    // At 1 the server's answer is pending, so a touch must not start the timer and request a
    // second bonus.
    if (!activeTimeRunning() && _progress < 1)
        _timer = repeat(1000ms, &ActiveTimeBonus::advanceProgress);
}

void ActiveTimeBonus::advanceProgress()
{
    const double duration = std::max(1., Context::config()["ACTIVE_TIME_DURATION"].number());
    // The cap makes the comparisons with 1 exact: with a duration of 10, ten steps sum to slightly
    // below 1, and the eleventh gives exactly 1.
    _progress = std::min(1., _progress + 1 / duration);
    // Progress converted back to seconds: with a duration of 600, going from 0.5 to 0.55 means 30
    // seconds without a touch.
    const bool isIdle = duration * (_progress - _progressAtLastTouch) >= Context::config()["ACTIVE_TIME_IDLE"].number();
    if (_progress == 1 || isIdle || !isTimeCounted())
        _timer.stop();
    notifyMapOfProgress();
    if (_progress == 1)
        CallsMap::current().awardActiveTimeBonus(
            *this, [this](const Value&) { giveBonus(); },
            [this] {
                // The server may have given the bonus although its answer was lost.
                _dispatcher.send(UserEvent::PLAYER_RECORD_OUTDATED);
                restart();
            });
}

void ActiveTimeBonus::giveBonus()
{
    const Value config = Context::config();
    const auto amount = static_cast<int>(config["ACTIVE_TIME_AWARD"].integer());
    UserModel& user = UserModel::current();
    _dispatcher.send(UserEvent::ACTIVE_TIME_AWARD);
    if (user.nextLevel() <= config["AWARD_COIN_ALERT_LEVEL"].integer())
        _dispatcher.send(OpenAlertEvent::AWARD_COIN_ALERT, {.initObj = {.amount = amount}});
    user.credit(MoneyVO::of(amount, ACTIVE_TIME_CURRENCY), true);
    StatsController::current().awardStat(ACTIVE_TIME_CURRENCY, amount, "free_coin_award");
    restart();
}

/// The map shows the progress towards the bonus.
void ActiveTimeBonus::notifyMapOfProgress() const
{
    if (ScreensManager::current().currentScreenName() == ScreensMap::MAP_SCREEN)
        _dispatcher.send(UserEvent::ACTIVE_TIME_TICK);
}
