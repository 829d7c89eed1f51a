#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "time/Timer.h"

#include <cstdint>

/// What time it is at the server, as far as the device knows: what the server told last, and what has passed since.
/// Before it has told the time in this run, the device's own clock stands in for it, which the player may have set.
/// Nobody can set this one while the game runs.
class ServerClock : public Owner, public Current<ServerClock> {
public:
    explicit ServerClock(EventSender& dispatcher);

    /// Seconds since 1970.
    int64_t now() const;
    /// Until a moment comes; 0 when it has.
    int64_t secondsTo(int64_t moment) const;
    /// By the server itself, in this run. What a player has ends for good only then.
    bool isTold() const { return _isTold; }

    void tell(int64_t now);
    /// By so many seconds the server was ahead of the device when it told the time last, and what it told: that has
    /// passed, even if the device's clock was set back. Counts once in a run.
    void guess(int64_t offset, int64_t told);
    int64_t offset() const;

private:
    EventSender& _dispatcher;
    int64_t _start = 0; // of the game's own clock, in milliseconds since 1970
    bool _isTold = false, _isGuessed = false;
    Timer _seconds;

    void set(int64_t milliseconds);
};
