#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "codec/Value.h"
#include "time/Timer.h"

#include <cstdint>

/// The server's time: the time in its last answer plus the time that has passed since. The player can't change it. Only
/// between a reboot of the device and the next answer, it is estimated from the device's clock, which the player can
/// set.
class ServerClock : public Owner, public Current<ServerClock> {
public:
    explicit ServerClock(EventSender& dispatcher);

    /// Seconds since 1970.
    int64_t now() const;
    /// Seconds until a moment, or 0 if that has passed.
    int64_t secondsUntil(int64_t moment) const;
    /// Whether the server has sent its time since the device's last boot. Only then the time is certain enough to end
    /// something that the player owns.
    bool isSynchronized() const { return _isSynchronized; }
    /// The last time that the server has sent, perhaps before the game was started. The present time can't be earlier.
    int64_t lastSyncTime() const { return _lastSyncTime; }
    /// The device's clock shows a time before `lastSyncTime`. So it was set back, and the present time is unknown.
    bool isDeviceClockSetBack() const { return _isDeviceClockSetBack; }

    /// Sets the clock to the time in an answer of the server. `travelTime` is the time between request and answer in
    /// milliseconds. If the clock differs by less than that, it is not changed, since it may be the more exact one.
    void synchronize(int64_t now, int64_t travelTime = 0);
    /// Stores in a player's record what the clock needs after a restart of the game.
    void store(const Value& player) const;
    /// Sets the clock from a player's record, unless another record has a later time of the server.
    void load(const Value& player);

private:
    EventSender& _dispatcher;
    int64_t _serverTimeAtStartMs = 0; // the server's time when `Clock::now` was 0, in milliseconds since 1970
    int64_t _lastSyncTime = 0;
    bool _isSynchronized = false, _isDeviceClockSetBack = false;
    Timer _secondsTimer;

    void setServerTimeMs(int64_t milliseconds);
};
