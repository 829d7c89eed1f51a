#pragma once

#include "base/Current.h"

#include <cstdint>
#include <string>

/// The one clock of the game. It moves once in each turn of the main loop, so that everything that happens in a turn
/// happens at the same time. A held clock moves only when it is told to: a test plays an hour in a moment.
class Clock : public Current<Clock> {
public:
    enum class Kind { REAL, HELD };

    explicit Clock(Kind kind = Kind::REAL);

    /// Milliseconds since the start: never go back, and run on while the device sleeps.
    int64_t now() const { return _now / 1000; }
    /// The same in seconds, to the microsecond.
    double seconds() const { return static_cast<double>(_now) / 1e6; }
    int64_t microseconds() const { return _now; }
    /// Milliseconds since 1970, as the device tells them: a player may set them back.
    int64_t unixTime() const;
    /// Milliseconds since the device was started: nobody sets them, and they run on when the game has ended.
    int64_t sinceBoot() const { return (_start + _now) / 1000; }
    /// A name for this start of the device. Where the system has none, each run of the game has its own.
    const std::string& boot() const { return _boot; }

    bool isHeld() const { return _kind == Kind::HELD; }

    /// Takes over the real time; the main loop calls it at the start of each turn. Leaves a held clock as it is.
    void tick();
    /// Moves a held clock on.
    void advance(double seconds);
    /// Sets the device's time of a held clock.
    void setUnixTime(int64_t milliseconds);
    /// A held clock goes on with a device that was started earlier.
    void setBoot(const std::string& boot, int64_t sinceBoot);

private:
    const Kind _kind;
    int64_t _now = 0;       // microseconds since the start
    int64_t _start = 0;     // since the device was started, when `_now` was 0, in microseconds
    int64_t _unixStart = 0; // device's time when `_now` was 0, in milliseconds; for a held clock
    std::string _boot;
};
