#pragma once

#include "codec/Value.h"
#include "service/ServerClock.h"

#include <utility>

/// A countdown that also runs while the game is closed, such as for the next free life. The server sends the remaining
/// seconds; the device stores the moment at which they end.
class Countdown {
public:
    Countdown() = default;
    explicit Countdown(int64_t seconds) : _endTime(seconds > 0 ? ServerClock::current().now() + seconds : 0) {}

    /// True until `hasJustEnded` has reported the end.
    bool isRunning() const { return _endTime != 0; }
    int64_t secondsLeft() const { return isRunning() ? ServerClock::current().secondsUntil(_endTime) : 0; }
    /// Call this every second. Returns true once, when the time is over.
    bool hasJustEnded() { return isRunning() && secondsLeft() == 0 && std::exchange(_endTime, 0); }

    static Countdown read(const Value& value)
    {
        Countdown countdown(value.isRecord() ? 0 : value.integer());
        if (value.isRecord())
            countdown._endTime = value[END_TIME_KEY].integer();
        return countdown;
    }
    Value write() const { return Value::record({{END_TIME_KEY, _endTime}}); }

private:
    static constexpr const char* END_TIME_KEY = "end";

    int64_t _endTime = 0;
};
