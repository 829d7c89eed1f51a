#pragma once

#include <cstdint>
#include <string_view>

/// The player's lives at some time, or the energy that replaces them in some live events. New lives grow over time
/// until all slots are full. For a limited time, lives may be unlimited.
///
/// The game and the server use the same class, so both get the same result. Nothing has to be stored while time passes:
/// `atTime` calculates the lives at any later time. Do not store its result only because it was read: another device
/// may still report an earlier change.
struct LifeCounter {
    double lives = 0; // the fraction is the progress towards the next life
    int slots = 0;
    int64_t unlimitedSeconds = 0;
    int64_t time = 0; // the server's time in seconds to which the other fields belong

    /// The lives at a later time, if a new one takes `secondsForOne` seconds (0: lives don't grow). For an earlier
    /// `moment` only `time` changes.
    LifeCounter atTime(int64_t moment, double secondsForOne) const;

    bool isUnlimited() const { return unlimitedSeconds > 0; }
    /// How many attempts the player can begin; 1 while lives are unlimited.
    int usableLives() const { return isUnlimited() ? 1 : static_cast<int>(lives); }
    bool isFull() const { return usableLives() >= slots; }
    /// The next life is growing: a slot is empty, and lives are not unlimited.
    bool isNextLifeGrowing() const { return !isUnlimited() && lives < slots; }
    int secondsToNextLife(double secondsForOne) const;

    /// The length of a time unit in seconds: "sec", "minutes", "hour", "day" or "week", as products name it. 0 for any
    /// other word.
    static int secondsOfUnit(std::string_view unit);
    /// Limits a number from a stored record to a range that is safe to calculate with; NaN and negative numbers become
    /// 0.
    static double clampToSafeRange(double amount);
};
