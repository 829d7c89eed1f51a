#pragma once

#include "base/Call.h"
#include "base/Lifetime.h"
#include "event/EventSender.h"
#include "tween/Ease.h"

#include <cassert>

class DelayedCall;
class DisplayObject;
struct DisplayValues;
struct Property;
class Timeline;
class Timer;
class Tween;

/// Everything that is registered for later (a listener, the end of a tween, a delayed call, a timer, an answer from
/// the network) names an owner and ends with it: no callback ever reaches an object that is gone.
class Owner {
public:
    Owner() = default;
    Owner(const Owner&) {} // a copy lives its own life
    Owner& operator=(const Owner&) { return *this; }
    virtual ~Owner() { _life.end(); }

    const Lifetime& lifetime() const
    {
        if (!_life.hasBegun())
            _life = Lifetime::begin();
        return _life;
    }

protected:
    /// Ends all that is registered with this owner, now and in the future.
    void endOwnership()
    {
        lifetime();
        _life.end();
    }
    /// Registers everything from now on under another lifetime, and answers with the present one.
    Lifetime exchangeLifetime(Lifetime next) { return std::exchange(_life, std::move(next)); }

    /// Calls the method for every such event, until it is removed or this owner ends.
    template <class E, class C, class... Event>
    void listen(EventSender& sender, EventType<E> type, void (C::*method)(Event...))
    {
        sender.addListener(type, ownerAs<C>(*this), method);
    }
    template <class E, class C, class... Event>
    void unlisten(EventSender& sender, EventType<E> type, void (C::*method)(Event...))
    {
        sender.removeListener(type, *this, method);
    }

    // Movements: include "tween/Tween.h". They stand still while the application is inactive.

    /// Moves a display object to these values: `tween(*_sign, 0.3, {.y = 20, .alpha = 0}).then(&Board::onSignGone)`.
    /// It starts with the next frame and from what it finds there; one of no seconds acts at once.
    Tween tween(DisplayObject& target, double seconds, const DisplayValues& to, const Ease& ease = Ease::quadOut);
    /// Puts it to these values at once and moves it back to where it was.
    Tween tweenFrom(DisplayObject& target, double seconds, const DisplayValues& from, const Ease& ease = Ease::quadOut);
    /// Moves a number, or the first ones of a list, that live as long as this owner.
    Tween tween(double& number, double seconds, double to, const Ease& ease = Ease::quadOut);
    Tween tween(std::vector<double>& list, double seconds, const std::vector<double>& to,
                const Ease& ease = Ease::quadOut);
    /// Moves what an object has a getter and a setter for: `tween<&Dial::value, &Dial::setValue>(*_dial, 2, 100)`.
    template <auto READ, auto WRITE, class T>
    Tween tween(T& target, double seconds, double to, const Ease& ease = Ease::quadOut);
    /// Calls a method of this owner, or a function, with every number on the way.
    template <class C>
    Tween tween(void (C::*method)(double), double seconds, double from, double to, const Ease& ease = Ease::quadOut);
    Tween tween(std::function<void(double)> function, double seconds, double from, double to,
                const Ease& ease = Ease::quadOut);
    /// Begins an empty one, to which tweens and calls are added.
    Timeline timeline();

    /// Calls a method of this owner, or a function, after a while: `later(0.5, &GameScreen::startBoard, 3)`.
    template <class F, class... Arguments>
    DelayedCall later(double seconds, F what, Arguments... arguments);
    /// Takes back all calls of the method that are still to come.
    template <class M>
    void cancelLater(M method)
    {
        cancelCalls(Method(method));
    }
    template <class M>
    bool isLater(M method) const
    {
        return isCallPending(Method(method));
    }

    // Timers: include "time/Timer.h". They run on while the application is inactive.

    /// Calls once: `timer(300ms, &GameScreen::checkMatches)`. After 0 ms means after the running event.
    template <class Duration, class F, class... Arguments>
    Timer timer(Duration wait, F what, Arguments... arguments);
    /// Calls again and again, until it is stopped or has reached its limit.
    template <class Duration, class F, class... Arguments>
    Timer repeat(Duration interval, F what, Arguments... arguments);

private:
    mutable Lifetime _life;

    Tween tweenProperty(const Owner& target, void* object, const Property& property, double seconds, double to,
                        const Ease& ease);
    Tween tweenMethod(Method method, std::function<void(double)> function, double seconds, double from, double to,
                      const Ease& ease);
    DelayedCall callLater(double seconds, Call call);
    void cancelCalls(Method method);
    bool isCallPending(Method method) const;
    Timer startTimer(int64_t milliseconds, int limit, Call call);
};

template <class C>
C& ownerAs(Owner& owner)
{
    assert(dynamic_cast<C*>(&owner) && "a method is registered by an owner of another class");
    return static_cast<C&>(owner);
}

/// Points at an object that somebody else holds; empty once that object is gone or disposed.
template <class T>
class Weak {
public:
    Weak() = default;
    Weak(T* object) : _object(object)
    {
        if (object)
            _life = object->lifetime();
    }
    T* get() const { return _life.isOver() ? nullptr : _object; }
    T* operator->() const
    {
        assert(get() && "what a Weak points at has gone: ask first whether it is there");
        return _object;
    }
    explicit operator bool() const { return get() != nullptr; }

private:
    T* _object = nullptr;
    Lifetime _life;
};
