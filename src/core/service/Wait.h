#pragma once

#include "service/ServerClock.h"

#include <utility>

/// The player has to wait for something, whether the game is open or not.
class Wait {
public:
    Wait() = default;
    explicit Wait(int64_t seconds) : _end(seconds > 0 ? ServerClock::current().now() + seconds : 0) {}

    /// Until its end was heard of.
    bool isOn() const { return _end != 0; }
    int64_t secondsLeft() const { return isOn() ? ServerClock::current().secondsTo(_end) : 0; }
    /// Asked every second: true when it is over, once.
    bool ends() { return isOn() && secondsLeft() == 0 && std::exchange(_end, 0); }

private:
    int64_t _end = 0;
};
