#pragma once

#include "base/Call.h"
#include "base/Owner.h"
#include "base/Ref.h"

#include <cstdint>
#include <functional>
#include <vector>

/// Anything that stands on a line of time and is moved along it by the tween service. Views never meet it: they hold a
/// `Tween`, a `Timeline` or a `DelayedCall`. Times are in microseconds, so that many small steps add up exactly.
class Track : public Counted {
public:
    static constexpr int64_t ENDLESS = int64_t{1} << 60;
    static int64_t microseconds(double seconds);

    explicit Track(Owner& owner) : owner(owner), _ownerLife(owner.lifetime()) {}

    Owner& owner;         // of its calls
    int64_t duration = 0; // of one pass
    int64_t gap = 0;      // between two passes
    int repeats = 0;      // after the first pass; below 0 for ever
    bool isReturning = false;
    std::function<void()> atStart, atStep, atEnd;
    bool isInstant = false; // it took no time and was over before it could be told what to call

    int64_t total() const;
    int64_t at() const { return _at; } // below 0 it still waits
    bool hasBegun() const { return _hasBegun; }
    bool isPaused() const { return _isPaused; }
    /// It was stopped, or somebody whom it needs is no longer there.
    virtual bool isGone() const { return _isStopped || _ownerLife.isOver(); }
    /// Has a way to go.
    bool isPending() const { return !isGone() && (!_hasBegun || _at < total()); }
    bool isUnderWay() const { return _hasBegun && !_isPaused && isPending(); }
    bool isInLine() const { return _isInLine; } // moved by a timeline

    void wait(int64_t time);
    void pause() { _isPaused = true; }
    void play();
    void restart();
    void finish();
    virtual void stop();

    /// Moves it to a time of its own line and makes the calls that are due by then.
    void moveTo(int64_t time);
    /// Back to before its start, without a call.
    virtual void rewind();

protected:
    virtual void begin() {}
    virtual void show(int64_t time) = 0; // from 0 to its duration
    virtual void nextPass() {}
    /// Numbers that it moves belong to it from now on.
    virtual void takeOver() {}
    void call(std::function<void()>& function);

private:
    friend class Tweens;
    friend class LineTrack;

    const Lifetime _ownerLife;
    int64_t _at = 0;
    int64_t _pass = 0;
    int64_t _entered = 0; // the clock's time when it was put where it is
    bool _hasBegun = false;
    bool _isPaused = false;
    bool _isStopped = false;
    bool _isListed = false; // by the service
    bool _isInLine = false;

    void showPass();
};

/// Calls once.
class CallTrack : public Track {
public:
    CallTrack(Owner& owner, Call call) : Track(owner), method(call.method), _run(std::move(call.run)) {}

    const Method method;
    void stop() override;

protected:
    void show(int64_t) override { call(_run); }

private:
    std::function<void()> _run;
};

/// Moves other tracks, each from its own offset.
class LineTrack : public Track {
public:
    using Track::Track;

    void add(Ref<Track> track, int64_t offset);
    void rewind() override;
    void stop() override;

protected:
    void show(int64_t time) override;
    void nextPass() override;

private:
    struct Item {
        int64_t offset;
        Ref<Track> track;
    };
    std::vector<Item> _items; // by offset, then in the order added
};
