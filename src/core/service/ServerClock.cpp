#include "service/ServerClock.h"

#include "events/ClockEvent.h"
#include "time/Clock.h"

#include <algorithm>
#include <utility>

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

void ServerClock::tell(int64_t now)
{
    _isTold = true;
    set(1000 * now);
}

void ServerClock::guess(int64_t offset, int64_t told)
{
    constexpr int64_t MOST = 1'000'000'000'000; // in a damaged record
    if (!_isTold && !std::exchange(_isGuessed, true))
        set(std::max(Clock::current().unixTime() + 1000 * std::clamp(offset, -MOST, MOST),
                     1000 * std::min(told, MOST)));
}

int64_t ServerClock::offset() const
{
    return now() - Clock::current().unixTime() / 1000;
}

/// The seconds begin anew, so that each tick shows a new one.
void ServerClock::set(int64_t milliseconds)
{
    _start = milliseconds / 1000 * 1000 - Clock::current().now();
    _seconds.stop();
    _seconds = repeat(1000ms, [this] { _dispatcher.send(ClockEvent::SECOND); });
}
