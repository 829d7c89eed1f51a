#pragma once

#include "base/Current.h"
#include "tween/Tween.h"

#include <unordered_map>

class Track;
class TweenTrack;

/// Moves all tweens, timelines and delayed calls on, once in each turn of the main loop. What is under way comes first,
/// then what begins in this frame, by the time at which it was due, then by age.
///
/// Views start them by the methods of `Owner`; the ones here are for helpers that act for somebody else.
class Tweens : public Current<Tweens> {
public:
    Tweens();
    ~Tweens();

    void update();

    /// All at once, while the application is inactive: no time passes for them.
    void pause();
    void resume();

    /// Whether a tween of this object is under way just now.
    bool isMoving(const Owner& target) const;
    /// Ends all tweens of this object, also those that still wait, wherever it is; no end call is made.
    void stop(const Owner& target);

    Tween tween(Owner& owner, DisplayObject& target, double seconds, const DisplayValues& to,
                const Ease& ease = Ease::quadOut);
    Tween tweenFrom(Owner& owner, DisplayObject& target, double seconds, const DisplayValues& from,
                    const Ease& ease = Ease::quadOut);
    Tween tween(Owner& owner, double& number, double seconds, double to, const Ease& ease = Ease::quadOut);
    Tween tween(Owner& owner, std::vector<double>& list, double seconds, const std::vector<double>& to,
                const Ease& ease = Ease::quadOut);
    Tween tween(Owner& owner, std::function<void(double)> function, double seconds, double from, double to,
                const Ease& ease = Ease::quadOut);
    Timeline timeline(Owner& owner);
    DelayedCall later(Owner& owner, double seconds, Call call);

    /// The delayed calls of a method that have not been made yet.
    void cancel(const Owner& owner, Method method);
    bool isPending(const Owner& owner, Method method) const;

private:
    friend class Track;
    friend class TweenTrack;
    friend class Owner;

    std::vector<Ref<Track>> _tracks;
    std::vector<Ref<TweenTrack>> _instant; // have just acted
    std::unordered_multimap<const void*, TweenTrack*> _byTarget;
    struct Due {
        int64_t late; // how long ago it was due
        size_t age;
        Ref<Track> track;
    };
    std::vector<Due> _due;
    int64_t _last;
    bool _isPaused = false;

    void enter(Track& track);
    Tween start(Ref<TweenTrack> track);
    void settleInstant();
    void tidy();
    void know(TweenTrack& track);
    void forget(TweenTrack& track);
    std::vector<Ref<TweenTrack>> tweensOf(const void* target) const;
    Tween tweenMethod(Owner& owner, Method method, std::function<void(double)> function, double seconds, double from,
                      double to, const Ease& ease);
    Tween tweenProperty(Owner& owner, const Owner& target, void* object, const Property& property, double seconds,
                        double to, const Ease& ease);
};
