#include "model/CurrentLives.h"

#include "controller/Context.h"
#include "service/ServerClock.h"

#include <utility>

namespace {

double secondsForOne()
{
    return LifeCounter::sound(Context::config()["FREE_LIFE_TIME"].number());
}

} // namespace

LifeCounter CurrentLives::now() const
{
    return _then.at(ServerClock::current().now(), secondsForOne());
}

int CurrentLives::secondsToNext() const
{
    return now().secondsToNext(secondsForOne());
}

bool CurrentLives::hasMaximumSlots() const
{
    return _then.slots == Context::config()["MAX_LIVES_SLOTS"].whole();
}

void CurrentLives::set(const LifeCounter& count)
{
    _then = count;
    _then = _shown = now();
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
    if (_then.time > ServerClock::current().now()) // the server's time was corrected
        _then = now();
    const LifeCounter before = std::exchange(_shown, now());
    if (!before.isUnlimited() && !before.isGrowing())
        return {};
    return _shown.full() > before.full() || _shown.isUnlimited() != before.isUnlimited();
}
