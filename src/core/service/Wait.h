#pragma once

#include "codec/Value.h"
#include "service/ServerClock.h"

#include <utility>

/// The player has to wait for something, or something waits for him, whether the game is open or not. The server tells
/// how many seconds are left; the device keeps the moment.
class Wait {
public:
    Wait() = default;
    explicit Wait(int64_t seconds) : _end(seconds > 0 ? ServerClock::current().now() + seconds : 0) {}

    /// Until its end was heard of.
    bool isOn() const { return _end != 0; }
    int64_t secondsLeft() const { return isOn() ? ServerClock::current().secondsTo(_end) : 0; }
    /// Asked every second: true when it is over, once.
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
