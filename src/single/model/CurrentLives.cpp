/*
 * Derives the present number of lives from a stored count and the server's clock, instead of
 * changing a number every second. `_countAtLastChange` is the base of that calculation, while
 * `_countAtLastTick` remembers the previous tick, so that `updateCountdown` can tell what happened
 * between two calls.
 */
#include "model/CurrentLives.h"

#include "service/ServerClock.h"
#include "services/Context.h"

#include <utility>

namespace {

double secondsPerLife()
{
    return LifeCounter::clampToSafeRange(Context::config()["FREE_LIFE_TIME"].number());
}

} // namespace

LifeCounter CurrentLives::currentCount() const
{
    return _countAtLastChange.atTime(ServerClock::current().now(), secondsPerLife());
}

int CurrentLives::secondsToNextLife() const
{
    return currentCount().secondsToNextLife(secondsPerLife());
}

bool CurrentLives::hasMaximumSlots() const
{
    return _countAtLastChange.slots == Context::config()["MAX_LIVES_SLOTS"].integer();
}

void CurrentLives::set(const LifeCounter& count)
{
    _countAtLastChange = count;
    // Brings the count forward from `count.time` to now. Both fields become equal, so the next
    // tick reports only what changes after this call.
    _countAtLastChange = _countAtLastTick = currentCount();
}

void CurrentLives::add(double lives, int64_t unlimitedSeconds)
{
    LifeCounter count = currentCount();
    count.lives += lives;
    count.unlimitedSeconds += unlimitedSeconds;
    set(count);
}

std::optional<bool> CurrentLives::updateCountdown()
{
    if (_countAtLastChange.time > ServerClock::current().now()) // the server's time was corrected
        _countAtLastChange = currentCount();
    const LifeCounter before = std::exchange(_countAtLastTick, currentCount());
    if (!before.isUnlimited() && !before.isNextLifeGrowing())
        return {};
    return _countAtLastTick.usableLives() > before.usableLives() ||
           _countAtLastTick.isUnlimited() != before.isUnlimited();
}
