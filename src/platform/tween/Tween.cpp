/*
 * Forwards the calls of the handles to the shared track and converts seconds or a progress from 0
 * to 1 into its microseconds. The casts to TimelineTrack rely on a Timeline handle holding no
 * other kind of track.
 */
#include "tween/Tween.h"

#include <algorithm>
#include <cmath>

Tween& Tween::alternatingDirection()
{
    if (_track)
        _track->alternatesDirection = true;
    return *this;
}

void Tween::play()
{
    if (_track)
        _track->play();
}

void Tween::finish()
{
    callTrack(&Track::finish);
}

double Tween::progress() const
{
    if (!_track || !_track->hasBegun())
        return 0;
    const int64_t total = _track->totalDuration();
    // A track of duration 0 that has begun counts as complete, which also avoids dividing by zero.
    return total > 0 ? static_cast<double>(_track->time()) / static_cast<double>(total) : 1;
}

void Tween::setProgress(double progress)
{
    if (!_track || _track->isCancelled() || _track->totalDuration() >= Track::ENDLESS_DURATION || std::isnan(progress))
        return;
    const Ref<Track> track = _track;
    track->advanceTo(std::llround(std::clamp(progress, 0.0, 1.0) * static_cast<double>(track->totalDuration())));
    // An ended track may have left the scheduler's list, so play() puts it back; at progress 1
    // nothing is left to play.
    if (!track->isPaused()) // continues also if the tween had ended
        track->play();
}

Timeline& Timeline::add(Tween tween)
{
    return add(std::move(tween), duration());
}

Timeline& Timeline::add(Tween tween, double offset)
{
    if (_track && tween._track)
        static_cast<TimelineTrack&>(*_track).add(tween._track, Track::toMicroseconds(offset));
    return *this;
}

Timeline& Timeline::addCall(double offset, Call call)
{
    static_cast<TimelineTrack&>(*_track).add(make<CallTrack>(_track->owner, std::move(call)),
                                             Track::toMicroseconds(offset));
    return *this;
}

double Timeline::duration() const
{
    return _track ? static_cast<double>(_track->duration) / 1e6 : 0;
}

void DelayedCall::cancel()
{
    // Destroying the function may destroy this handle, so the local reference keeps the track
    // alive.
    if (const Ref<Track> track = _track)
        track->stop();
}

void DelayedCall::pause()
{
    if (_track)
        _track->pause();
}

void DelayedCall::resume()
{
    if (_track)
        _track->play();
}
