/*
 * Calculates lives from the time that has passed, without changing the stored record, and converts
 * between time units, growth and waiting time.
 */
#include "systems/lives/LifeCounter.h"

#include <algorithm>
#include <cmath>
#include <utility>

LifeCounter LifeCounter::atTime(int64_t moment, double secondsForOne) const
{
    constexpr double ROUNDING_TOLERANCE = 1e-6;
    LifeCounter then = *this;
    // Unlimited time is used up first, and lives grow only in the rest: after 100 seconds with 40
    // unlimited, 60 remain, which gives 2 lives at 30 seconds each.
    const int64_t passed = std::max<int64_t>(0, moment - time), free = std::min(passed, unlimitedSeconds);
    then.time = moment;
    then.unlimitedSeconds -= free;
    if (lives >= slots || secondsForOne <= 0)
        return then;
    then.lives = std::min<double>(slots, lives + static_cast<double>(passed - free) / secondsForOne);
    // Without this, a sum such as 2.9999999 would count as only 2 usable lives.
    if (const double whole = std::round(then.lives); std::abs(then.lives - whole) < ROUNDING_TOLERANCE)
        then.lives = whole;
    return then;
}

int LifeCounter::secondsToNextLife(double secondsForOne) const
{
    // With 2.25 lives and 1200 seconds for one, 1200 × 0.75 = 900 seconds remain.
    return static_cast<int>(std::lround(clampToSafeRange(secondsForOne) * (1 - (lives - std::floor(lives)))));
}

int LifeCounter::secondsOfUnit(std::string_view unit)
{
    constexpr std::pair<std::string_view, int> UNITS[] = {
        {"sec", 1}, {"minutes", 60}, {"hour", 3600}, {"day", 86'400}, {"week", 604'800}};
    const auto* known = std::ranges::find(UNITS, unit, &std::pair<std::string_view, int>::first);
    return known == std::end(UNITS) ? 0 : known->second;
}

double LifeCounter::clampToSafeRange(double amount)
{
    constexpr double MAX_AMOUNT = 1e9;
    return amount > 0 ? std::min(amount, MAX_AMOUNT) : 0;
}
