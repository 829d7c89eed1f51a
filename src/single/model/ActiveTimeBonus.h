#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "base/Static.h"
#include "time/Timer.h"

#include <string>

/// Coins for minutes of active play. The time counts while the player touches something now and then, beyond the start
/// screen and with a network. This build does without it.
class ActiveTimeBonus : public Owner, public Current<ActiveTimeBonus> {
public:
    inline static Static<bool> ENABLE_ACTIVE_TIME_AWARD{false};
    static constexpr const char* ACTIVE_TIME_CURRENCY = "coins";

    explicit ActiveTimeBonus(EventSender& dispatcher);

    /// Begins to count anew.
    void restart();
    void stopActiveTimer();
    bool activeTimeRunning() const { return _timer.isRunning(); }
    /// Seconds until the next bonus.
    int activeTimeLeft() const;

private:
    EventSender& _dispatcher;
    Timer _timer;
    double _progress = 0; // up to 1
    double _lastTouch = 0;

    bool canCount() const;
    void onTouch();
    void tick();
    void onAward();
    void tellMap() const;
};
