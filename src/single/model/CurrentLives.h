#pragma once

#include "systems/lives/LifeCounter.h"

#include <optional>

/// Counts the player's lives as time passes, or the energy that replaces them in some live events.
class CurrentLives {
public:
    LifeCounter currentCount() const;
    int secondsToNextLife() const;
    bool hasMaximumSlots() const;

    /// Sets the lives that the player had at the time `count.time`.
    void set(const LifeCounter& count);
    void add(double lives, int64_t unlimitedSeconds = 0);
    /// Called every second. Returns true if there is a new life or the unlimited time has ended, false if only the
    /// remaining time has changed, and nothing if no time is running.
    std::optional<bool> updateCountdown();

private:
    LifeCounter _countAtLastChange, _countAtLastTick;
};
