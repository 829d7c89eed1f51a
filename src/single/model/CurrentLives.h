#pragma once

#include "systems/lives/LifeCounter.h"

#include <optional>

/// The lives that the player has now, or the energy that takes their place in some events, by the server's clock.
class CurrentLives {
public:
    LifeCounter now() const;
    int secondsToNext() const;
    /// The player can't get more slots.
    bool hasMaximumSlots() const;

    /// As they were at a moment; a clock that was set back since takes nothing.
    void set(const LifeCounter& count);
    void add(double lives, int64_t unlimitedSeconds = 0);
    /// A second has passed: whether there is one more, or no end of them no longer. None when time changes nothing.
    std::optional<bool> tick();

private:
    LifeCounter _then, _shown;
};
