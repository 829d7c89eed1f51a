#pragma once

#include "base/Call.h"
#include "base/Owner.h"
#include "base/Ref.h"
#include "tween/DisplayValues.h"
#include "tween/Ease.h"
#include "tween/Property.h"
#include "tween/Track.h"

/// Common base of `Tween` and `Timeline`. An empty handle does nothing. A tween continues if its handle is destroyed.
template <class Self>
class Playable {
public:
    static constexpr int FOREVER = -1;

    Playable() = default;
    explicit Playable(Ref<Track> track) : _track(std::move(track)) {}

    /// Delays the start. Has to be called before `then`.
    Self& after(double seconds)
    {
        if (_track)
            _track->delay(Track::toMicroseconds(seconds));
        return self();
    }
    /// Repeats the animation `times` times, each time after `pause` seconds.
    Self& repeat(int times, double pause = 0)
    {
        if (_track)
            _track->repeatCount = times, _track->gap = Track::toMicroseconds(pause);
        return self();
    }

    /// Calls a method of the owner, or any function, with these arguments at the end. If the duration is 0, the call is
    /// made immediately.
    template <class F, class... Arguments>
    Self& then(F what, Arguments... arguments)
    {
        if (_track && std::exchange(_track->isInstant, false))
            bind(what, arguments...)();
        return set(&Track::atEnd, std::move(what), std::move(arguments)...);
    }
    template <class F, class... Arguments>
    Self& atStart(F what, Arguments... arguments)
    {
        return set(&Track::atStart, std::move(what), std::move(arguments)...);
    }
    /// Calls a method or function in each frame, after the new values were set.
    template <class F, class... Arguments>
    Self& atStep(F what, Arguments... arguments)
    {
        return set(&Track::atStep, std::move(what), std::move(arguments)...);
    }

    void pause() { callTrack(&Track::pause); }
    void resume() { callTrack(&Track::play); }
    /// Plays the animation from the beginning, also if it has ended.
    void restart() { callTrack(&Track::restart); }
    /// Ends the animation with the current values, without calling the `then` callback. It can't be restarted.
    void stop() { callTrack(&Track::stop); }
    /// Returns true until the animation has ended or was stopped; also during the delay and while it is paused.
    bool isUnfinished() const { return _track && _track->isUnfinished(); }

protected:
    Ref<Track> _track;

    Self& self() { return static_cast<Self&>(*this); }
    void callTrack(void (Track::*what)())
    {
        if (const Ref<Track> track = _track)
            (track.get()->*what)();
    }
    template <class F, class... Arguments>
    Self& set(std::function<void()> Track::*call, F what, Arguments... arguments)
    {
        if (_track)
            _track.get()->*call = bind(std::move(what), std::move(arguments)...);
        return self();
    }

private:
    template <class F, class... Arguments>
    std::function<void()> bind(F what, Arguments... arguments)
    {
        return Call(_track->owner, std::move(what), std::move(arguments)...).run;
    }
};

/// Handle of an animation of numbers that `Owner::tween` has started. Keep it only to control the animation later.
class Tween : public Playable<Tween> {
public:
    using Playable::Playable;

    /// Plays every second repetition backwards: `repeat(1).alternatingDirection()` goes to the end and back.
    Tween& alternatingDirection();
    /// Continues from the current values to the end.
    void play();
    /// Sets the final values immediately and calls the `then` callback.
    void finish();

    /// The progress over all repetitions, from 0 to 1. Always 0 if it repeats forever.
    double progress() const;
    void setProgress(double progress);

private:
    friend class Timeline;
};

/// A sequence of tweens and calls, each at its own offset:
///
///     timeline().add(tween(*_sign, 0.6, {.y = 90}), 0.2).then(&Board::onSignGone);
class Timeline : public Playable<Timeline> {
public:
    using Playable::Playable;

    /// Adds a tween, which the timeline controls from now on. Without an offset the tween starts when all previous ones
    /// have ended.
    Timeline& add(Tween tween);
    Timeline& add(Tween tween, double offset);
    template <class F, class... Arguments>
    Timeline& call(double offset, F what, Arguments... arguments)
    {
        return _track ? addCall(offset, Call(_track->owner, std::move(what), std::move(arguments)...)) : *this;
    }

    /// Seconds from the start to the end of the last tween or call.
    double duration() const;

private:
    Timeline& addCall(double offset, Call call);
};

/// Handle of a delayed call that `Owner::later` has scheduled.
class DelayedCall {
public:
    DelayedCall() = default;
    explicit DelayedCall(Ref<Track> track) : _track(std::move(track)) {}

    void cancel();
    void pause();
    void resume();
    bool isPending() const { return _track && _track->isUnfinished(); }

private:
    Ref<Track> _track;
};

template <auto READ, auto WRITE, class T>
Tween Owner::tween(T& target, double seconds, double to, const Ease& ease)
{
    using Named = PropertyOf<READ, WRITE>;
    typename Named::Object& object = target;
    return tweenProperty(target, &object, Named::VALUE, seconds, to, ease);
}

template <class C>
Tween Owner::tween(void (C::*method)(double), double seconds, double from, double to, const Ease& ease)
{
    const auto call = [&object = ownerAs<C>(*this), method](double value) { (object.*method)(value); };
    return tweenMethod(Method(method), call, seconds, from, to, ease);
}

template <class F, class... Arguments>
DelayedCall Owner::later(double seconds, F what, Arguments... arguments)
{
    return scheduleCall(seconds, Call(*this, std::move(what), std::move(arguments)...));
}
