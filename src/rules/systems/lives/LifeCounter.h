#pragma once

#include <cstdint>
#include <string_view>

/// Lives, or the energy that takes their place in some events, as they were at some moment. Whole ones can be spent;
/// time brings new ones until all slots are full; and for some seconds there may be no end of them.
///
/// The device and the server count with it alike, whether the game is open or not. Nobody has to write down that time
/// passes: `at` tells what there is at any later moment.
struct LifeCounter {
    double lives = 0; // a part of one is on its way
    int slots = 0;
    int64_t unlimitedSeconds = 0;
    int64_t time = 0; // of the server, in seconds

    /// What comes of it, with a new life every so many seconds; 0: none comes by itself. A moment before changes
    /// nothing, and it goes on from there.
    LifeCounter at(int64_t moment, double secondsForOne) const;

    bool isUnlimited() const { return unlimitedSeconds > 0; }
    /// Those that can be spent.
    int full() const { return isUnlimited() ? 1 : static_cast<int>(lives); }
    bool isFull() const { return full() >= slots; }
    /// Some are missing, and it matters.
    bool isGrowing() const { return !isUnlimited() && lives < slots; }
    int secondsToNext(double secondsForOne) const;

    /// Of a unit of time without end of lives, as what is sold names it: "sec", "minutes", "hour", "day", "week". 0 for
    /// any other word.
    static int secondsOf(std::string_view unit);
    /// Any number that a record may hold.
    static double sound(double amount);
};
