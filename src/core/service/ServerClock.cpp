#include "service/ServerClock.h"

#include "events/ClockEvent.h"
#include "time/Clock.h"

#include <algorithm>

namespace {

// Fields in a player's record: by how many seconds the server's clock was ahead of the device's; the time in the
// server's last answer; the id of the device's boot; the server's time at that boot, in milliseconds.
constexpr const char *OFFSET = "offsetTime", *SYNC_TIME = "toldTime", *BOOT_ID = "boot", *BOOT_TIME = "bootTime";

} // namespace

ServerClock::ServerClock(EventSender& dispatcher) : _dispatcher(dispatcher)
{
    setServerTimeMs(Clock::current().unixTime());
}

int64_t ServerClock::now() const
{
    return (_serverTimeAtStartMs + Clock::current().now()) / 1000;
}

int64_t ServerClock::secondsUntil(int64_t moment) const
{
    return std::max<int64_t>(0, moment - now());
}

void ServerClock::synchronize(int64_t now, int64_t travelTime)
{
    const int64_t late = this->now() - now;
    const bool isKnown = _isSynchronized && late >= 0 && 1000 * late < travelTime + 1000;
    _isSynchronized = true;
    _isDeviceClockSetBack = false;
    _lastSyncTime = now;
    if (!isKnown)
        setServerTimeMs(1000 * now);
}

void ServerClock::store(const Value& player) const
{
    const Clock& clock = Clock::current();
    player.set(OFFSET, now() - clock.unixTime() / 1000);
    player.set(SYNC_TIME, _lastSyncTime);
    player.set(BOOT_ID, clock.bootId());
    player.set(BOOT_TIME, _serverTimeAtStartMs + clock.now() - clock.timeSinceBoot());
}

void ServerClock::load(const Value& player)
{
    constexpr int64_t MAX_STORED_SECONDS = 1'000'000'000'000; // limits the values of a damaged record
    const Clock& clock = Clock::current();
    const int64_t told = std::clamp<int64_t>(player[SYNC_TIME].integer(), 0, MAX_STORED_SECONDS);
    if (!player.has(OFFSET) || told < _lastSyncTime)
        return;
    _lastSyncTime = told;
    _isDeviceClockSetBack = false;
    _isSynchronized = player[BOOT_ID] == clock.bootId();
    if (_isSynchronized)
        return setServerTimeMs(
            std::clamp(player[BOOT_TIME].integer(), -1000 * MAX_STORED_SECONDS, 1000 * MAX_STORED_SECONDS) +
            clock.timeSinceBoot());
    const int64_t guess =
        clock.unixTime() + 1000 * std::clamp(player[OFFSET].integer(), -MAX_STORED_SECONDS, MAX_STORED_SECONDS);
    _isDeviceClockSetBack = guess < 1000 * _lastSyncTime;
    setServerTimeMs(std::max(guess, 1000 * _lastSyncTime));
}

/// Restarts the timer as well, so that `ClockEvent::SECOND_PASSED` is sent when a new second of the server's time
/// begins.
void ServerClock::setServerTimeMs(int64_t milliseconds)
{
    _serverTimeAtStartMs = milliseconds / 1000 * 1000 - Clock::current().now();
    _secondsTimer.stop();
    _secondsTimer = repeat(1000ms, [this] { _dispatcher.send(ClockEvent::SECOND_PASSED); });
}
