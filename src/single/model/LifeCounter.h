#pragma once

#include <cstdint>
#include <optional>

/// Lives, or the energy that takes their place in some events. Whole ones can be spent; time brings new ones until all
/// slots are full; and for some seconds there may be no end of them.
class LifeCounter {
public:
    double lives = 0; // a part of one is on its way
    int slots = 0;
    int unlimitedSeconds = 0;

    bool isUnlimited() const { return unlimitedSeconds > 0; }
    /// Those that can be spent.
    int full() const { return isUnlimited() ? 1 : static_cast<int>(lives); }
    bool isFull() const { return full() >= slots; }
    /// The player can't get more slots.
    bool hasMaximumSlots() const;
    /// Some are missing, and it matters.
    bool isGrowing() const { return !isUnlimited() && lives < slots; }
    /// Time changes nothing.
    bool isAtRest() const { return !isUnlimited() && lives >= slots; }
    int secondsToNext() const;

    /// So many seconds have passed since this was written. A clock that was set back takes nothing.
    void catchUp(int64_t seconds);
    /// Time has passed since the last call, however much: to be called every second, and after each change. True when
    /// there is one more, or no end of them no longer.
    bool tick();

    /// Any number that a record may hold.
    static double sound(double amount);

private:
    std::optional<int64_t> _lastTick; // none while nothing grows

    void grow(double seconds);
};
