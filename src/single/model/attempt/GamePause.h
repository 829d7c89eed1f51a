#pragma once

#include "base/Call.h"
#include "base/Current.h"
#include "base/Owner.h"

#include <deque>

/// A level is paused while something covers its board: a panel, a tutorial, an ad or another program. It is also paused
/// while the device is being rotated, and while a booster that the player has just bought is about to be used. Offers,
/// stages, boosters, flowers and the end of the level do not begin during a pause: they wait here, in their order,
/// until the player sees the board again.
class GamePause : public Owner, public Current<GamePause> {
public:
    static bool isOn();

    /// Calls a method of the owner, or a function: now, or when the pause is over. A method that is already waiting is
    /// not called twice.
    template <class F, class... Arguments>
    void callWhenUnpaused(Owner& owner, F what, Arguments... arguments)
    {
        addWaitingCall(owner, Call(owner, std::move(what), std::move(arguments)...));
    }
    /// Drops all waiting calls, because the attempt has ended.
    void clear() { _waitingCalls.clear(); }

private:
    struct WaitingCall {
        Lifetime owner;
        Call call;
    };
    std::deque<WaitingCall> _waitingCalls;

    void addWaitingCall(const Owner& owner, Call call);
    void runWaitingCalls();
};
