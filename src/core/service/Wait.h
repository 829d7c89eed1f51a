#pragma once

#include "codec/Value.h"
#include "service/ServerClock.h"

#include <utility>

/// A countdown that also runs while the game is closed, such as for the next free life. The server sends the remaining
/// seconds; the device stores the moment at which they end.
class Wait {
public:
    Wait() = default;
    explicit Wait(int64_t seconds) : _end(seconds > 0 ? ServerClock::current().now() + seconds : 0) {}

    /// True until `hasJustEnded` has reported the end.
    bool isOn() const { return _end != 0; }
    int64_t secondsLeft() const { return isOn() ? ServerClock::current().secondsTo(_end) : 0; }
    /// Call this every second. Returns true once, when the time is over.
    bool ends() { return isOn() && secondsLeft() == 0 && std::exchange(_end, 0); }

    static Wait read(const Value& value)
    {
        Wait wait(value.isRecord() ? 0 : value.whole());
        if (value.isRecord())
            wait._end = value[END].whole();
        return wait;
    }
    Value write() const { return Value::record({{END, _end}}); }

private:
    static constexpr const char* END = "end";

    int64_t _end = 0;
};
