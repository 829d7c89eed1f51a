#include "service/ServerClock.h"

#include "events/ClockEvent.h"
#include "time/Clock.h"

#include <algorithm>

namespace {

// Fields in a player's record: by how many seconds the server's clock was ahead of the device's, the last time that the
// server has sent, the id of the device's boot, and the server's time at that boot in milliseconds.
constexpr const char *OFFSET = "offsetTime", *TOLD = "toldTime", *BOOT = "boot", *BOOT_TIME = "bootTime";

} // namespace

ServerClock::ServerClock(EventSender& dispatcher) : _dispatcher(dispatcher)
{
    set(Clock::current().unixTime());
}

int64_t ServerClock::now() const
{
    return (_start + Clock::current().now()) / 1000;
}

int64_t ServerClock::secondsTo(int64_t moment) const
{
    return std::max<int64_t>(0, moment - now());
}

void ServerClock::tell(int64_t now, int64_t travelTime)
{
    const int64_t late = this->now() - now;
    const bool isKnown = _isTold && late >= 0 && 1000 * late < travelTime + 1000;
    _isTold = true;
    _isSetBack = false;
    _lastTold = now;
    if (!isKnown)
        set(1000 * now);
}

void ServerClock::store(const Value& player) const
{
    const Clock& clock = Clock::current();
    player.set(OFFSET, now() - clock.unixTime() / 1000);
    player.set(TOLD, _lastTold);
    player.set(BOOT, clock.boot());
    player.set(BOOT_TIME, _start + clock.now() - clock.sinceBoot());
}

void ServerClock::load(const Value& player)
{
    constexpr int64_t MOST = 1'000'000'000'000; // limits the values of a damaged record
    const Clock& clock = Clock::current();
    const int64_t told = std::clamp<int64_t>(player[TOLD].whole(), 0, MOST);
    if (!player.has(OFFSET) || told < _lastTold)
        return;
    _lastTold = told;
    _isSetBack = false;
    _isTold = player[BOOT] == clock.boot();
    if (_isTold)
        return set(std::clamp(player[BOOT_TIME].whole(), -1000 * MOST, 1000 * MOST) + clock.sinceBoot());
    const int64_t guess = clock.unixTime() + 1000 * std::clamp(player[OFFSET].whole(), -MOST, MOST);
    _isSetBack = guess < 1000 * _lastTold;
    set(std::max(guess, 1000 * _lastTold));
}

/// Also restarts the timer, so that `ClockEvent::SECOND` is sent when a new second begins.
void ServerClock::set(int64_t milliseconds)
{
    _start = milliseconds / 1000 * 1000 - Clock::current().now();
    _seconds.stop();
    _seconds = repeat(1000ms, [this] { _dispatcher.send(ClockEvent::SECOND); });
}
