#pragma once

#include "base/Call.h"
#include "base/Current.h"
#include "base/Owner.h"

#include <deque>

/// A level stands still while anything covers its board: a panel, a lesson, a film, another program, or the device
/// turns just now; also while a booster that the player has ordered is on its way. Nothing begins then: no offer, no
/// stage, no flowers, no booster's work and no end. Whatever would begin waits here, in one line, until the player sees
/// the board again.
class GamePause : public Owner, public Current<GamePause> {
public:
    static bool isOn();

    /// Calls a method of the owner, or a function, now or when the pause is over. A method that waits already comes
    /// once.
    template <class F, class... Arguments>
    void begin(Owner& owner, F what, Arguments... arguments)
    {
        add(owner, Call(owner, std::move(what), std::move(arguments)...));
    }
    /// The attempt has ended: nothing more begins in it.
    void clear() { _waiting.clear(); }

private:
    struct Waiting {
        Lifetime owner;
        Call call;
    };
    std::deque<Waiting> _waiting;

    void add(const Owner& owner, Call call);
    void goOn();
};
