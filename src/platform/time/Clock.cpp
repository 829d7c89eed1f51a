#include "time/Clock.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <ctime>
#include <fstream>

namespace {

int64_t readClock(clockid_t clock)
{
    timespec time;
    clock_gettime(clock, &time);
    return time.tv_sec * int64_t{1'000'000} + time.tv_nsec / 1000;
}

#ifdef CLOCK_BOOTTIME
constexpr clockid_t CLOCK_WITH_SLEEP = CLOCK_BOOTTIME;
#else
// On systems without CLOCK_BOOTTIME, this clock also counts while the device sleeps.
constexpr clockid_t CLOCK_WITH_SLEEP = CLOCK_MONOTONIC;
#endif

/// Linux and Android have an id for each start of the device. Returns "" on other systems.
std::string readBootId()
{
    std::string boot;
    std::ifstream("/proc/sys/kernel/random/boot_id") >> boot;
    return boot;
}

constexpr int64_t HELD_UNIX_START_MS = 1'700'000'000'000; // the date at which a held clock starts: in November 2023

} // namespace

Clock::Clock(Kind kind)
    : _kind(kind), _microsecondsFromBootToStart(readClock(CLOCK_WITH_SLEEP)), _unixTimeAtStart(HELD_UNIX_START_MS)
{
    if (!isHeld())
        _bootId = readBootId();
    if (_bootId.empty())
        _bootId = std::to_string(readClock(CLOCK_REALTIME));
}

int64_t Clock::unixTime() const
{
    return isHeld() ? _unixTimeAtStart + now() : readClock(CLOCK_REALTIME) / 1000;
}

void Clock::tick()
{
    if (!isHeld())
        _microsecondsSinceStart =
            std::max(_microsecondsSinceStart, readClock(CLOCK_WITH_SLEEP) - _microsecondsFromBootToStart);
}

void Clock::advance(double seconds)
{
    assert(isHeld() && seconds >= 0);
    _microsecondsSinceStart += std::llround(seconds * 1e6);
}

void Clock::setUnixTime(int64_t milliseconds)
{
    assert(isHeld());
    _unixTimeAtStart = milliseconds - now();
}

void Clock::setBootId(const std::string& boot, int64_t sinceBoot)
{
    assert(isHeld());
    _bootId = boot;
    _microsecondsFromBootToStart = sinceBoot * 1000 - _microsecondsSinceStart;
}
