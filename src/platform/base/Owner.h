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

/// Every callback (listener, end of a tween, delayed call, timer, network response) is registered with an owner. It is
/// removed when the owner is destroyed, so no callback reaches a destroyed object.
class Owner {
public:
    Owner() = default;
    Owner(const Owner&) {} // a copy does not take over the callbacks
    Owner& operator=(const Owner&) { return *this; }
    virtual ~Owner() { _lifetime.end(); }

    const Lifetime& lifetime() const
    {
        if (!_lifetime.isAssigned())
            _lifetime = Lifetime::begin();
        return _lifetime;
    }

protected:
    /// Removes all callbacks of this owner, and ignores all that are registered later.
    void removeCallbacks()
    {
        lifetime();
        _lifetime.end();
    }
    /// Registers all callbacks from now on with another lifetime. Returns the previous one.
    Lifetime replaceLifetime(Lifetime next) { return std::exchange(_lifetime, std::move(next)); }

    /// Calls the method for every event of this type, until `unlisten` or until this owner is destroyed.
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

    // ---- tweens and delayed calls: include "tween/Tween.h". They stop while the application is inactive.

    /// Changes a display object to these values: `tween(*_sign, 0.3, {.y = 20, .alpha = 0}).then(&Board::onSignGone)`.
    /// The tween starts in the next frame, from the values that the object has then. With 0 seconds the values are set
    /// immediately.
    Tween tween(DisplayObject& target, double seconds, const DisplayValues& to, const Ease& ease = Ease::quadOut);
    /// Sets the display object to these values immediately and changes it back to its current ones.
    Tween tweenFrom(DisplayObject& target, double seconds, const DisplayValues& from, const Ease& ease = Ease::quadOut);
    /// Changes a number, or the first numbers of a list. They have to exist as long as this owner.
    Tween tween(double& number, double seconds, double to, const Ease& ease = Ease::quadOut);
    Tween tween(std::vector<double>& list, double seconds, const std::vector<double>& to,
                const Ease& ease = Ease::quadOut);
    /// Changes a value by its getter and setter: `tween<&Dial::value, &Dial::setValue>(*_dial, 2, 100)`.
    template <auto READ, auto WRITE, class T>
    Tween tween(T& target, double seconds, double to, const Ease& ease = Ease::quadOut);
    /// Calls a method of this owner, or a function, in each frame with a number between `from` and `to`.
    template <class C>
    Tween tween(void (C::*method)(double), double seconds, double from, double to, const Ease& ease = Ease::quadOut);
    Tween tween(std::function<void(double)> function, double seconds, double from, double to,
                const Ease& ease = Ease::quadOut);
    /// Starts an empty timeline, to which tweens and calls can be added.
    Timeline timeline();

    /// Calls a method of this owner, or a function, after a delay: `later(0.5, &GameScreen::startBoard, 3)`.
    template <class F, class... Arguments>
    DelayedCall later(double seconds, F what, Arguments... arguments);
    /// Cancels all delayed calls of this method.
    template <class M>
    void cancelLater(M method)
    {
        cancelCalls(Method(method));
    }
    template <class M>
    bool isCallScheduled(M method) const
    {
        return isCallPending(Method(method));
    }

    // ---- timers: include "time/Timer.h". They continue while the application is inactive.

    /// Calls once after a time: `timer(300ms, &GameScreen::checkMatches)`. With 0 ms it calls in the next frame.
    template <class Duration, class F, class... Arguments>
    Timer timer(Duration wait, F what, Arguments... arguments);
    /// Calls repeatedly, until the timer is stopped or reaches its limit.
    template <class Duration, class F, class... Arguments>
    Timer repeat(Duration interval, F what, Arguments... arguments);

private:
    mutable Lifetime _lifetime;

    Tween tweenProperty(const Owner& target, void* object, const Property& property, double seconds, double to,
                        const Ease& ease);
    Tween tweenMethod(Method method, std::function<void(double)> function, double seconds, double from, double to,
                      const Ease& ease);
    DelayedCall scheduleCall(double seconds, Call call);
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

/// A pointer that does not keep its object alive. It is empty once the object is destroyed or disposed.
template <class T>
class Weak {
public:
    Weak() = default;
    Weak(T* object) : _object(object)
    {
        if (object)
            _lifetime = object->lifetime();
    }
    T* get() const { return _lifetime.hasEnded() ? nullptr : _object; }
    T* operator->() const
    {
        assert(get() && "what a Weak points at has gone: ask first whether it is there");
        return _object;
    }
    explicit operator bool() const { return get() != nullptr; }

private:
    T* _object = nullptr;
    Lifetime _lifetime;
};
