#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "codec/Value.h"
#include "time/Timer.h"

#include <cstdint>

/// What time it is at the server, as far as the device knows: what the server told last, and what has passed since.
/// Until it has told the time after a start of the device, the device's own clock stands in for it, which the player
/// may have set. Nobody can set this one.
class ServerClock : public Owner, public Current<ServerClock> {
public:
    explicit ServerClock(EventSender& dispatcher);

    /// Seconds since 1970.
    int64_t now() const;
    /// Until a moment comes; 0 when it has.
    int64_t secondsTo(int64_t moment) const;
    /// By the server itself, since the device was started. What a player has ends for good only then.
    bool isTold() const { return _isTold; }
    /// What it told last, in any run: that has passed.
    int64_t lastTold() const { return _lastTold; }
    /// The device's clock says that it has not, so it was set back, and nobody knows how late it is.
    bool isSetBack() const { return _isSetBack; }

    /// By an answer that was so many milliseconds on its way, or less: what the device knows already may be closer.
    void tell(int64_t now, int64_t onItsWay = 0);
    /// Keeps with a player what the next run has to know.
    void store(const Value& player) const;
    /// From there, unless the server has told another one since.
    void load(const Value& player);

private:
    EventSender& _dispatcher;
    int64_t _start = 0; // of the game's own clock, in milliseconds since 1970
    int64_t _lastTold = 0;
    bool _isTold = false, _isSetBack = false;
    Timer _seconds;

    void set(int64_t milliseconds);
};
