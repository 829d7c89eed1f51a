#pragma once

#include "base/Current.h"

#include <cstdint>
#include <string>

/// The game's clock. It advances once in each frame, so everything within a frame happens at the same time. Tests use a
/// held clock, which only advances when `advance` is called.
class Clock : public Current<Clock> {
public:
    enum class Kind { REAL, HELD };

    explicit Clock(Kind kind = Kind::REAL);

    /// Milliseconds since the program started. They never go back, and they count while the device sleeps.
    int64_t now() const { return _microsecondsSinceStart / 1000; }
    /// Seconds since the program started, with microseconds.
    double seconds() const { return static_cast<double>(_microsecondsSinceStart) / 1e6; }
    int64_t microseconds() const { return _microsecondsSinceStart; }
    /// Milliseconds since 1970 by the device's date, which the player can change.
    int64_t unixTime() const;
    /// Milliseconds since the device was started. The player can't change them, and they count while the game is
    /// closed.
    int64_t timeSinceBoot() const { return (_microsecondsFromBootToStart + _microsecondsSinceStart) / 1000; }
    /// An id that changes with each start of the device; on systems without one, with each start of the game.
    const std::string& bootId() const { return _bootId; }

    bool isHeld() const { return _kind == Kind::HELD; }

    /// Updates the time. The main loop calls it at the start of each frame. Does nothing if the clock is held.
    void tick();
    /// Moves the time forward. Only for a held clock, whose time does not pass by itself.
    void advance(double seconds);
    /// Sets the device's date, in milliseconds since 1970. Only for a held clock, as tests use it.
    void setUnixTime(int64_t milliseconds);
    /// Simulates a start of the device: sets its id, and how many milliseconds ago it was. Only for a held clock, as
    /// tests use it.
    void setBootId(const std::string& boot, int64_t sinceBoot);

private:
    const Kind _kind;
    int64_t _microsecondsSinceStart = 0; // from the program's start to the current frame
    int64_t _microsecondsFromBootToStart = 0;
    int64_t _unixTimeAtStart = 0; // the device's date at the program's start, in milliseconds; only for a held clock
    std::string _bootId;
};
