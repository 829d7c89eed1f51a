/*
 * Grows lives by fractions of the configured time for one, both after an absence and during play,
 * and reports when a whole one arrives.
 */
#include "model/LifeCounter.h"

#include "controller/Context.h"
#include "time/Clock.h"

#include <algorithm>
#include <cmath>

namespace {

double secondsForOne()
{
    return Context::config()["FREE_LIFE_TIME"].number(); // 0: none comes by itself
}

} // namespace

// The comparison is also false for NaN, which therefore becomes 0.
double LifeCounter::sound(double amount)
{
    constexpr double MOST = 1e9;
    return amount > 0 ? std::min(amount, MOST) : 0;
}

bool LifeCounter::hasMaximumSlots() const
{
    return slots == Context::config()["MAX_LIVES_SLOTS"].whole();
}

int LifeCounter::secondsToNext() const
{
    // With 1800 seconds for one, 2.25 lives leave 0.75 * 1800 = 1350 seconds.
    return static_cast<int>(sound(secondsForOne()) * (1 - (lives - std::floor(lives))));
}

void LifeCounter::catchUp(int64_t seconds)
{
    grow(static_cast<double>(std::max<int64_t>(0, seconds)));
    lives = std::min<double>(lives, slots);
}

/// Never beyond the slots; what is there already stays.
void LifeCounter::grow(double seconds)
{
    if (secondsForOne() > 0 && lives < slots)
        lives = std::min<double>(lives + seconds / secondsForOne(), slots);
}

/// Time without end of them passes only while the player is here.
bool LifeCounter::tick()
{
    const int64_t now = Clock::current().now();
    // Without an earlier tick, one second is assumed.
    const double seconds = _lastTick ? static_cast<double>(now - *_lastTick) / 1000 : 1;
    _lastTick = now;
    // Counts calls, not measured time.
    if (isUnlimited())
        return --unlimitedSeconds == 0;
    if (isAtRest()) {
        // Forgets the time, so that a long rest with full slots is not credited once a life is
        // spent.
        _lastTick.reset();
        return false;
    }
    const int before = full();
    grow(seconds);
    return full() > before;
}
