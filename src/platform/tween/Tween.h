#pragma once

#include "base/Call.h"
#include "base/Owner.h"
#include "base/Ref.h"
#include "tween/DisplayValues.h"
#include "tween/Ease.h"
#include "tween/Property.h"
#include "tween/Track.h"

/// What a tween and a timeline can both do. An empty handle does nothing; one that is dropped ends nothing.
template <class Self>
class Playable {
public:
    static constexpr int FOREVER = -1;

    Playable() = default;
    explicit Playable(Ref<Track> track) : _track(std::move(track)) {}

    /// Begins that much later. Named before `then`.
    Self& after(double seconds)
    {
        if (_track)
            _track->wait(Track::microseconds(seconds));
        return self();
    }
    /// Plays again that many times, each time after a pause.
    Self& repeat(int times, double pause = 0)
    {
        if (_track)
            _track->repeats = times, _track->gap = Track::microseconds(pause);
        return self();
    }

    /// Calls a method of the owner, or any function, with these arguments each time that it ends. What took no time has
    /// ended already and calls at once.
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
    /// In each frame, after the new values were set.
    template <class F, class... Arguments>
    Self& atStep(F what, Arguments... arguments)
    {
        return set(&Track::atStep, std::move(what), std::move(arguments)...);
    }

    void pause() { tell(&Track::pause); }
    void resume() { tell(&Track::play); }
    /// Plays from the beginning, whether it has ended or not.
    void restart() { tell(&Track::restart); }
    /// Ends it for good where it is, without a call.
    void stop() { tell(&Track::stop); }
    /// It waits, moves or is paused.
    bool isPending() const { return _track && _track->isPending(); }

protected:
    Ref<Track> _track;

    Self& self() { return static_cast<Self&>(*this); }
    void tell(void (Track::*what)())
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

/// A running change of numbers, begun with `tween(…)` of `Owner`. It can be forgotten, or kept to be steered.
class Tween : public Playable<Tween> {
public:
    using Playable::Playable;

    /// Every second pass runs back: `repeat(1).returning()` goes there and back.
    Tween& returning();
    /// Plays on to the end from where it is.
    void play();
    /// Sets it to its end, with the call that belongs there.
    void finish();

    /// The part of its whole way that it has come, 0 to 1; an endless one is always at 0.
    double progress() const;
    void setProgress(double progress);

private:
    friend class Timeline;
};

/// Tweens and calls with one beginning, each at its own offset:
///
///     timeline().add(tween(*_sign, 0.3, {.scale = 1})).add(tween(*_sign, 0.6, {.y = 90}),
///     0.2).then(&Board::onSignGone);
class Timeline : public Playable<Timeline> {
public:
    using Playable::Playable;

    /// Takes the tween over; without an offset it begins when all before it have ended.
    Timeline& add(Tween tween);
    Timeline& add(Tween tween, double offset);
    template <class F, class... Arguments>
    Timeline& call(double offset, F what, Arguments... arguments)
    {
        return _track ? addCall(offset, Call(_track->owner, std::move(what), std::move(arguments)...)) : *this;
    }

    /// From its beginning to the end of its last part.
    double duration() const;

private:
    Timeline& addCall(double offset, Call call);
};

/// A call that is made after a while, unless it is cancelled; begun with `later(…)` of `Owner`.
class DelayedCall {
public:
    DelayedCall() = default;
    explicit DelayedCall(Ref<Track> track) : _track(std::move(track)) {}

    void cancel();
    void pause();
    void resume();
    bool isPending() const { return _track && _track->isPending(); }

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
    return callLater(seconds, Call(*this, std::move(what), std::move(arguments)...));
}
