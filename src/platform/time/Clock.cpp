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
constexpr clockid_t AWAKE_OR_ASLEEP = CLOCK_BOOTTIME;
#else
constexpr clockid_t AWAKE_OR_ASLEEP =
    CLOCK_MONOTONIC; // on systems without CLOCK_BOOTTIME this one also counts while the device sleeps
#endif

/// Linux and Android have an id for each start of the device. Returns "" on other systems.
std::string readBoot()
{
    std::string boot;
    std::ifstream("/proc/sys/kernel/random/boot_id") >> boot;
    return boot;
}

constexpr int64_t HELD_START = 1'700'000'000'000; // milliseconds since 1970: a day in November 2023

} // namespace

Clock::Clock(Kind kind) : _kind(kind), _start(readClock(AWAKE_OR_ASLEEP)), _unixStart(HELD_START)
{
    if (!isHeld())
        _boot = readBoot();
    if (_boot.empty())
        _boot = std::to_string(readClock(CLOCK_REALTIME));
}

int64_t Clock::unixTime() const
{
    return isHeld() ? _unixStart + now() : readClock(CLOCK_REALTIME) / 1000;
}

void Clock::tick()
{
    if (!isHeld())
        _now = std::max(_now, readClock(AWAKE_OR_ASLEEP) - _start);
}

void Clock::advance(double seconds)
{
    assert(isHeld() && seconds >= 0);
    _now += std::llround(seconds * 1e6);
}

void Clock::setUnixTime(int64_t milliseconds)
{
    assert(isHeld());
    _unixStart = milliseconds - now();
}

void Clock::setBoot(const std::string& boot, int64_t sinceBoot)
{
    assert(isHeld());
    _boot = boot;
    _start = sinceBoot * 1000 - _now;
}
