#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "base/Static.h"
#include "time/Timer.h"

#include <string>

/// Gives coins after some minutes of active play. The time runs while the device is online and the player touches the
/// screen now and then, but not on the start screen. Switched off in this build.
class ActiveTimeBonus : public Owner, public Current<ActiveTimeBonus> {
public:
    inline static Static<bool> ENABLE_ACTIVE_TIME_AWARD{false};
    static constexpr const char* ACTIVE_TIME_CURRENCY = "coins";

    explicit ActiveTimeBonus(EventSender& dispatcher);

    /// Called after each bonus and when a player record is loaded: the time begins again from 0.
    void restart();
    void stopActiveTimer();
    bool activeTimeRunning() const { return _timer.isRunning(); }
    /// Seconds until the next bonus.
    int activeTimeLeft() const;

private:
    EventSender& _dispatcher;
    Timer _timer;
    double _progress = 0; // part of the time until the bonus, from 0 to 1
    double _progressAtLastTouch = 0;

    bool isTimeCounted() const;
    void onTouch();
    void advanceProgress();
    void giveBonus();
    void notifyMapOfProgress() const;
};
