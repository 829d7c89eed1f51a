#pragma once

#include "base/Current.h"
#include "tween/Tween.h"

#include <unordered_map>

class Track;
class TweenTrack;

/// Advances all tweens, timelines and delayed calls once in each frame. First it advances what is already running, then
/// what starts in this frame, ordered by the time at which it was due, then by age. Views use the methods of `Owner`.
/// The methods here are for code that starts tweens on behalf of another object.
class Tweens : public Current<Tweens> {
public:
    Tweens();
    ~Tweens();

    void update();

    /// Pauses or resumes all tweens, timelines and delayed calls. They stop while the application is inactive.
    void pause();
    void resume();

    bool hasRunningTween(const Owner& target) const;
    /// Stops all tweens of this object, also those that have not started yet. Their `then` callbacks are not called.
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

    /// Cancels the pending delayed calls of a method.
    void cancel(const Owner& owner, Method method);
    bool isCallPending(const Owner& owner, Method method) const;

private:
    friend class Track;
    friend class TweenTrack;
    friend class Owner;

    std::vector<Ref<Track>> _tracks;
    /// Tweens without a duration that were made since the last `finishInstantTweens`.
    std::vector<Ref<TweenTrack>> _instantTweens;
    std::unordered_multimap<const void*, TweenTrack*> _tweensByTarget;
    struct DueTrack {
        int64_t overdueMicroseconds;
        size_t trackIndex;
        Ref<Track> track;
    };
    std::vector<DueTrack> _dueTracks;
    int64_t _lastUpdate;
    bool _isPaused = false;

    void schedule(Track& track);
    Tween start(Ref<TweenTrack> track);
    void finishInstantTweens();
    void removeEndedTracks();
    void registerTrack(TweenTrack& track);
    void unregisterTrack(TweenTrack& track);
    std::vector<Ref<TweenTrack>> tweensOf(const void* target) const;
    Tween tweenMethod(Owner& owner, Method method, std::function<void(double)> function, double seconds, double from,
                      double to, const Ease& ease);
    Tween tweenProperty(Owner& owner, const Owner& target, void* object, const Property& property, double seconds,
                        double to, const Ease& ease);
};
