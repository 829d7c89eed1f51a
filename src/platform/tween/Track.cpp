#include "tween/Track.h"

#include "tween/Tweens.h"

#include <algorithm>
#include <cmath>

int64_t Track::microseconds(double seconds)
{
    return seconds > 0 ? std::llround(std::min(seconds, 1e9) * 1e6) : 0;
}

int64_t Track::total() const
{
    if (repeats < 0 || duration >= ENDLESS)
        return ENDLESS;
    return std::min(ENDLESS, duration + repeats * (duration + gap));
}

void Track::wait(int64_t time)
{
    if (_hasBegun)
        rewind();
    isInstant = false;
    _at = -time;
    Tweens::current().enter(*this);
}

void Track::play()
{
    _isPaused = false;
    if (isPending())
        Tweens::current().enter(*this);
}

void Track::restart()
{
    rewind();
    play();
}

void Track::finish()
{
    if (!isPending())
        return;
    repeats = std::max(repeats, 0); // an endless tween ends after its first repetition
    moveTo(total());
}

void Track::stop()
{
    _isStopped = true;
    atStart = atStep = atEnd = nullptr;
}

void Track::rewind()
{
    _hasBegun = false;
    _pass = 0;
    _at = 0;
}

void Track::moveTo(int64_t time)
{
    const Ref<Track> kept = this; // a callback may destroy the last handle of this track
    _at = std::clamp<int64_t>(time, 0, total());
    if (!_hasBegun) {
        _hasBegun = true;
        begin();
        takeOver();
        call(atStart);
        if (isGone())
            return;
    }
    showPass();
    if (atStep && !isGone())
        call(atStep);
    if (!isPending() && !isGone())
        call(atEnd);
}

void Track::showPass()
{
    int64_t pass = 0;
    if (repeats != 0 && duration + gap > 0)
        pass = repeats < 0 ? _at / (duration + gap) : std::min<int64_t>(_at / (duration + gap), repeats);
    const int64_t time = std::min(_at - pass * (duration + gap), duration);
    if (pass > std::exchange(_pass, pass)) {
        nextPass();
        if (isGone())
            return;
    }
    show(isReturning && pass % 2 == 1 ? duration - time : time);
}

/// Calls a callback. The callback may stop the track or replace itself.
void Track::call(std::function<void()>& function)
{
    if (!function)
        return;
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

void LineTrack::add(Ref<Track> track, int64_t offset)
{
    if (track->_hasBegun) // a tween without a duration has ended already
        track->rewind();
    offset = std::max<int64_t>(0, offset - track->_at);
    track->_at = 0;
    track->_isInLine = true;
    duration = std::min(ENDLESS, std::max(duration, offset + track->total()));
    const auto after = std::ranges::upper_bound(_items, offset, {}, &Item::offset);
    _items.insert(after, {offset, std::move(track)});
}

void LineTrack::show(int64_t time)
{
    for (size_t i = 0; i < _items.size() && _items[i].offset <= time && !isGone(); ++i) {
        const Ref<Track> track = _items[i].track;
        if (track->isPending() && !track->isPaused())
            track->moveTo(time - _items[i].offset);
    }
}

void LineTrack::nextPass()
{
    show(duration);
    for (size_t i = _items.size(); i-- > 0;)
        _items[i].track->rewind();
}

void LineTrack::rewind()
{
    for (size_t i = _items.size(); i-- > 0;)
        _items[i].track->rewind();
    Track::rewind();
}

void LineTrack::stop()
{
    Track::stop();
    for (size_t i = 0; i < _items.size(); ++i)
        _items[i].track->stop();
}
