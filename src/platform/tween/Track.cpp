/*
 * Keeps the time of one animation, in microseconds and negative during a delay, and maps it to a
 * repetition and a place in it. All progress goes through advanceTo, which runs the start values,
 * the callbacks and the virtual apply in a fixed order. A timeline advances its children through
 * the same method, so they follow its time instead of the scheduler's.
 */
#include "tween/Track.h"

#include "tween/Tweens.h"

#include <algorithm>
#include <cmath>

int64_t Track::toMicroseconds(double seconds)
{
    return seconds > 0 ? std::llround(std::min(seconds, 1e9) * 1e6) : 0;
}

int64_t Track::totalDuration() const
{
    if (repeatCount < 0 || duration >= ENDLESS_DURATION)
        return ENDLESS_DURATION;
    // With a duration of 10, a gap of 5 and 2 repetitions this is 10 + 2 * 15 = 40: no gap follows
    // the last pass.
    return std::min(ENDLESS_DURATION, duration + repeatCount * (duration + gap));
}

void Track::delay(int64_t time)
{
    if (_hasBegun)
        rewind();
    isInstant = false;
    _time = -time;
    Tweens::current().schedule(*this);
}

void Track::play()
{
    _isPaused = false;
    if (isUnfinished())
        Tweens::current().schedule(*this);
}

void Track::restart()
{
    rewind();
    play();
}

void Track::finish()
{
    if (!isUnfinished())
        return;
    repeatCount = std::max(repeatCount, 0); // an endless tween ends after its first repetition
    advanceTo(totalDuration());
}

void Track::stop()
{
    _isStopped = true;
    atStart = atStep = atEnd = nullptr;
}

void Track::rewind()
{
    _hasBegun = false;
    _repetitionIndex = 0;
    _time = 0;
}

void Track::advanceTo(int64_t time)
{
    const Ref<Track> kept = this; // a callback may destroy the last handle of this track
    _time = std::clamp<int64_t>(time, 0, totalDuration());
    if (!_hasBegun) {
        _hasBegun = true;
        readStartValues();
        onTrackStarted();
        call(atStart);
        if (isCancelled())
            return;
    }
    applyTime();
    if (atStep && !isCancelled())
        call(atStep);
    if (!isUnfinished() && !isCancelled())
        call(atEnd);
}

void Track::applyTime()
{
    int64_t pass = 0;
    // Without the limit, the end of two passes of 100 would be pass 2 at 0 instead of pass 1 at
    // 100.
    if (repeatCount != 0 && duration + gap > 0)
        pass = repeatCount < 0 ? _time / (duration + gap) : std::min<int64_t>(_time / (duration + gap), repeatCount);
    // With duration 100 and gap 20, time 110 is pass 0 at 100, so the end values hold during the
    // gap.
    const int64_t time = std::min(_time - pass * (duration + gap), duration);
    if (pass > std::exchange(_repetitionIndex, pass)) {
        onRepeat();
        if (isCancelled())
            return;
    }
    apply(alternatesDirection && pass % 2 == 1 ? duration - time : time);
}

/// Calls one of the track's callbacks, which may stop the track or replace itself.
void Track::call(std::function<void()>& function)
{
    if (!function)
        return;
    // The member is empty meanwhile, so stop() can't destroy the running function, and a newly set
    // one isn't overwritten.
    auto running = std::exchange(function, nullptr);
    running();
    if (!function && !_isStopped)
        function = std::move(running);
}

void CallTrack::stop()
{
    Track::stop();
    _run = nullptr;
}

void TimelineTrack::add(Ref<Track> track, int64_t offset)
{
    if (track->_hasBegun) // a tween without a duration has ended already
        track->rewind();
    // A delay is a negative time: offset 100 with a delay of 50 gives 150.
    offset = std::max<int64_t>(0, offset - track->_time);
    track->_time = 0;
    track->_isInTimeline = true;
    duration = std::min(ENDLESS_DURATION, std::max(duration, offset + track->totalDuration()));
    const auto after = std::ranges::upper_bound(_items, offset, {}, &Item::offset);
    _items.insert(after, {offset, std::move(track)});
}

void TimelineTrack::apply(int64_t time)
{
    for (size_t i = 0; i < _items.size() && _items[i].offset <= time && !isCancelled(); ++i) {
        const Ref<Track> track = _items[i].track;
        if (track->isUnfinished() && !track->isPaused())
            track->advanceTo(time - _items[i].offset);
    }
}

void TimelineTrack::onRepeat()
{
    apply(duration);
    // Later items go first: if x went from 0 to 10 and then to 20, writing 10 and then 0 restores
    // the first value.
    for (size_t i = _items.size(); i-- > 0;)
        _items[i].track->rewind();
}

void TimelineTrack::rewind()
{
    for (size_t i = _items.size(); i-- > 0;)
        _items[i].track->rewind();
    Track::rewind();
}

void TimelineTrack::stop()
{
    Track::stop();
    for (size_t i = 0; i < _items.size(); ++i)
        _items[i].track->stop();
}
