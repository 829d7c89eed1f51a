#include "model/CurrentLives.h"

#include "controller/Context.h"
#include "service/ServerClock.h"

#include <utility>

namespace {

double secondsPerLife()
{
    return LifeCounter::clampAmount(Context::config()["FREE_LIFE_TIME"].number());
}

} // namespace

LifeCounter CurrentLives::now() const
{
    return _lastChange.atTime(ServerClock::current().now(), secondsPerLife());
}

int CurrentLives::secondsToNext() const
{
    return now().secondsToNextLife(secondsPerLife());
}

bool CurrentLives::hasMaximumSlots() const
{
    return _lastChange.slots == Context::config()["MAX_LIVES_SLOTS"].integer();
}

void CurrentLives::set(const LifeCounter& count)
{
    _lastChange = count;
    _lastChange = _lastTick = now();
}

void CurrentLives::add(double lives, int64_t unlimitedSeconds)
{
    LifeCounter count = now();
    count.lives += lives;
    count.unlimitedSeconds += unlimitedSeconds;
    set(count);
}

std::optional<bool> CurrentLives::tick()
{
    if (_lastChange.time > ServerClock::current().now()) // the server's time was corrected
        _lastChange = now();
    const LifeCounter before = std::exchange(_lastTick, now());
    if (!before.isUnlimited() && !before.isNextLifeGrowing())
        return {};
    return _lastTick.usableLives() > before.usableLives() || _lastTick.isUnlimited() != before.isUnlimited();
}
