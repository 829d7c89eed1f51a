#pragma once

#include "base/Call.h"
#include "base/Owner.h"
#include "base/Ref.h"

#include <cstdint>
#include <functional>
#include <vector>

/// Base of everything that `Tweens` advances over time. Views don't use it directly: they hold a `Tween`, a `Timeline`
/// or a `DelayedCall`. Times are in microseconds, so that many small steps add up exactly.
class Track : public RefCounted {
public:
    static constexpr int64_t ENDLESS_DURATION = int64_t{1} << 60;
    static int64_t toMicroseconds(double seconds);

    explicit Track(Owner& owner) : owner(owner), _ownerLifetime(owner.lifetime()) {}

    Owner& owner;         // the owner of the callbacks
    int64_t duration = 0; // the duration of one repetition
    int64_t gap = 0;      // the pause between two repetitions
    int repeatCount = 0;  // how often it plays again; negative: forever
    bool alternatesDirection = false;
    std::function<void()> atStart, atStep, atEnd;
    bool isInstant = false; // the duration is 0, so it has ended before its callbacks could be set

    int64_t totalDuration() const;
    int64_t time() const { return _time; } // negative during the delay before the start
    bool hasBegun() const { return _hasBegun; }
    bool isPaused() const { return _isPaused; }
    /// The track was stopped, or its owner or target no longer exists.
    virtual bool isCancelled() const { return _isStopped || _ownerLifetime.hasEnded(); }
    /// Also true during the delay before the start and while the track is paused.
    bool isUnfinished() const { return !isCancelled() && (!_hasBegun || _time < totalDuration()); }
    bool isRunning() const { return _hasBegun && !_isPaused && isUnfinished(); }
    bool isInTimeline() const { return _isInTimeline; } // a timeline advances this track

    void delay(int64_t time);
    void pause() { _isPaused = true; }
    void play();
    void restart();
    void finish();
    virtual void stop();

    /// Advances the track to a time since its start and calls the callbacks that are due.
    void advanceTo(int64_t time);
    /// Resets the track to the time before its start, without a callback.
    virtual void rewind();

protected:
    virtual void readStartValues() {}
    virtual void apply(int64_t time) = 0; // from 0 to `duration`
    virtual void onRepeat() {}
    /// Called at the start, so that a tween can stop older ones that change the same numbers.
    virtual void onTrackStarted() {}
    void call(std::function<void()>& function);

private:
    friend class Tweens;
    friend class TimelineTrack;

    const Lifetime _ownerLifetime;
    int64_t _time = 0;
    int64_t _repetitionIndex = 0;
    int64_t _lastStartTime = 0; // the clock's time when the track was started, resumed or delayed
    bool _hasBegun = false;
    bool _isPaused = false;
    bool _isStopped = false;
    bool _isScheduled = false; // in the list of `Tweens`
    bool _isInTimeline = false;

    void applyTime();
};

/// Calls a function once, for `Owner::later` and `Timeline::call`.
class CallTrack : public Track {
public:
    CallTrack(Owner& owner, Call call) : Track(owner), method(call.method), _run(std::move(call.run)) {}

    const Method method;
    void stop() override;

protected:
    void apply(int64_t) override { call(_run); }

private:
    std::function<void()> _run;
};

/// Plays other tracks, each at its own offset.
class TimelineTrack : public Track {
public:
    using Track::Track;

    void add(Ref<Track> track, int64_t offset);
    void rewind() override;
    void stop() override;

protected:
    void apply(int64_t time) override;
    void onRepeat() override;

private:
    struct Item {
        int64_t offset;
        Ref<Track> track;
    };
    std::vector<Item> _items; // sorted by offset
};
