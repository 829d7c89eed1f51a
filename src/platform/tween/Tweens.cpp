/*
 * Drives the tracks from the clock: update() measures the elapsed time, advances the tracks that
 * have begun, then starts those whose delay is over and finally drops the ended ones. The factory
 * methods build a track, give it its values and pass it on to be scheduled; the list holds a
 * reference, so an animation goes on without a handle. An index by target address lets a new tween
 * find the older ones it replaces. Callbacks may start or stop tracks while update() runs, so its
 * loops go by index and hold their own references.
 */
#include "tween/Tweens.h"

#include "display/DisplayObject.h"
#include "time/Clock.h"
#include "tween/TweenTrack.h"

#include <algorithm>

Tweens::Tweens() : _lastUpdate(Clock::current().microseconds()) {}
Tweens::~Tweens() = default;

void Tweens::update()
{
    const int64_t now = Clock::current().microseconds();
    const int64_t elapsed = now - std::exchange(_lastUpdate, now);
    if (_isPaused)
        return;
    const size_t count = _tracks.size(); // tracks that callbacks add now wait for the next frame
    for (size_t i = 0; i < count; ++i) {
        finishInstantTweens();
        const Ref<Track> track = _tracks[i];
        // A track that was scheduled between two updates gets only its share: if 16000 have
        // elapsed but it was scheduled 5000 ago, it advances by 5000.
        const int64_t step = std::min(elapsed, now - track->_lastStartTime);
        if (step <= 0 || track->isPaused() || track->isInTimeline() || !track->isUnfinished())
            continue;
        if (track->_hasBegun)
            track->advanceTo(track->_time + step);
        else if ((track->_time += step) >= 0)
            _dueTracks.push_back({track->_time, i, track});
    }
    // Starts tracks in the order in which their delays ended: one that is 9000 overdue comes
    // before one that is 2000 overdue. Equal ones keep their order in the list.
    std::ranges::sort(_dueTracks, [](const DueTrack& a, const DueTrack& b) {
        return a.overdueMicroseconds != b.overdueMicroseconds ? a.overdueMicroseconds > b.overdueMicroseconds
                                                              : a.trackIndex < b.trackIndex;
    });
    for (size_t i = 0; i < _dueTracks.size(); ++i) {
        finishInstantTweens();
        // Checked again, because a callback of a track started just before may have paused or
        // stopped this one or put it into a timeline.
        if (Track& track = *_dueTracks[i].track; !track.isPaused() && !track.isInTimeline() && track.isUnfinished())
            track.advanceTo(track._time);
    }
    _dueTracks.clear();
    removeEndedTracks();
}

/// A tween without a duration sets its values when it is made. It stops older tweens of the same numbers only here,
/// because `after` may have delayed it in the meantime.
void Tweens::finishInstantTweens()
{
    if (_instantTweens.empty())
        return;
    // The list is taken out first, so instant tweens made during the loop go into a new one.
    // Tweens that were delayed meanwhile are skipped here and claim their numbers when they start.
    for (const auto& track : std::exchange(_instantTweens, {}))
        if (track->hasBegun() && !track->isInTimeline())
            track->replaceOtherTweens();
}

/// Removes tracks that have ended. Their callbacks are destroyed last, since that may start and stop other tracks.
void Tweens::removeEndedTracks()
{
    std::vector<Ref<Track>> gone;
    size_t kept = 0;
    for (size_t i = 0; i < _tracks.size(); ++i) {
        Ref<Track>& track = _tracks[i];
        // Swapping closes the gaps and keeps the order: A, x, B becomes A, B, x, and the resize
        // cuts off x. Paused and delayed tracks count as unfinished and stay.
        if (track->isUnfinished() && !track->isInTimeline()) {
            if (kept != i)
                std::swap(_tracks[kept], track);
            ++kept;
            continue;
        }
        track->_isScheduled = false;
        gone.push_back(track);
    }
    _tracks.resize(kept);
    // Only cancelled tracks are stopped. One that ended normally keeps its callbacks, because
    // restart() may need them.
    for (const auto& track : gone)
        if (track->isCancelled())
            track->stop();
}

void Tweens::pause()
{
    _isPaused = true;
}

void Tweens::resume()
{
    // Without this check, a call while nothing is paused would lose the time since the last
    // update.
    if (!std::exchange(_isPaused, false))
        return;
    _lastUpdate = Clock::current().microseconds();
}

void Tweens::schedule(Track& track)
{
    track._lastStartTime = Clock::current().microseconds();
    // A track that continues after a pause claims its numbers again; one that hasn't begun does so
    // in advanceTo. This comes before the check below, since a paused track is still in the list.
    if (track._hasBegun)
        track.onTrackStarted();
    if (track._isScheduled || track._isInTimeline)
        return;
    track._isScheduled = true;
    _tracks.push_back(&track);
}

Tween Tweens::start(Ref<TweenTrack> track)
{
    if (track->duration > 0) {
        schedule(*track);
    } else if (!track->isCancelled()) {
        // Has to be set before advanceTo, where it postpones the replacing of older tweens. Later
        // it tells `then` to make its call at once.
        track->isInstant = true;
        track->advanceTo(0);
        _instantTweens.push_back(track);
    }
    return Tween(track);
}

Tween Tweens::tween(Owner& owner, DisplayObject& target, double seconds, const DisplayValues& to, const Ease& ease)
{
    // The key is the address of the Owner part, because stop() and hasRunningTween() look tweens
    // up by an Owner. It can differ from the address of the DisplayObject, which is what the
    // properties receive.
    const auto track = make<TweenTrack>(
        owner, TweenTrack::Target{static_cast<Owner*>(&target), &target, target.lifetime()}, seconds, ease);
    track->setEndValues(to);
    return start(track);
}

Tween Tweens::tweenFrom(Owner& owner, DisplayObject& target, double seconds, const DisplayValues& from,
                        const Ease& ease)
{
    const auto track = make<TweenTrack>(
        owner, TweenTrack::Target{static_cast<Owner*>(&target), &target, target.lifetime()}, seconds, ease);
    track->setStartValues(from);
    return start(track);
}

Tween Tweens::tween(Owner& owner, double& number, double seconds, double to, const Ease& ease)
{
    static constexpr Property NUMBER_PROPERTY{
        [](const void* object, size_t) { return *static_cast<const double*>(object); },
        [](void* object, size_t, double value) { *static_cast<double*>(object) = value; }};
    // A plain number has no lifetime of its own, so the owner's is used: the number has to exist
    // until that ends.
    const auto track = make<TweenTrack>(owner, TweenTrack::Target{&number, &number, owner.lifetime()}, seconds, ease);
    track->add(NUMBER_PROPERTY, to);
    return start(track);
}

Tween Tweens::tween(Owner& owner, std::vector<double>& list, double seconds, const std::vector<double>& to,
                    const Ease& ease)
{
    using List = std::vector<double>;
    // Items beyond the end of the list read as 0 and aren't written, so the list may shrink during
    // the tween. While it has 2 items, a third end value changes nothing.
    static constexpr Property LIST_ITEM_PROPERTY{[](const void* object, size_t index) {
                                                     const List& list = *static_cast<const List*>(object);
                                                     return index < list.size() ? list[index] : 0;
                                                 },
                                                 [](void* object, size_t index, double value) {
                                                     if (List& list = *static_cast<List*>(object); index < list.size())
                                                         list[index] = value;
                                                 }};
    const auto track = make<TweenTrack>(owner, TweenTrack::Target{&list, &list, owner.lifetime()}, seconds, ease);
    for (size_t i = 0; i < to.size(); ++i)
        track->add(LIST_ITEM_PROPERTY, to[i], i);
    return start(track);
}

Tween Tweens::tween(Owner& owner, std::function<void(double)> function, double seconds, double from, double to,
                    const Ease& ease)
{
    return tweenMethod(owner, {}, std::move(function), seconds, from, to, ease);
}

Tween Tweens::tweenMethod(Owner& owner, Method method, std::function<void(double)> function, double seconds,
                          double from, double to, const Ease& ease)
{
    // Function tweens of one owner share the owner as their key, so the method has to tell them
    // apart.
    const auto track =
        make<TweenTrack>(owner, TweenTrack::Target{&owner, nullptr, owner.lifetime(), method}, seconds, ease);
    track->setFunction(std::move(function), from, to);
    return start(track);
}

Tween Tweens::tweenProperty(Owner& owner, const Owner& target, void* object, const Property& property, double seconds,
                            double to, const Ease& ease)
{
    const auto track = make<TweenTrack>(owner, TweenTrack::Target{&target, object, target.lifetime()}, seconds, ease);
    track->add(property, to);
    return start(track);
}

Timeline Tweens::timeline(Owner& owner)
{
    const Ref<Track> track = make<TimelineTrack>(owner);
    // The timeline is still empty here. Its tweens have to be added before the next update(),
    // where a total duration of 0 would end it.
    schedule(*track);
    return Timeline(track);
}

DelayedCall Tweens::later(Owner& owner, double seconds, Call call)
{
    const Ref<Track> track = make<CallTrack>(owner, std::move(call));
    // Even with 0 seconds the call waits for an update(), so it never runs inside this method.
    track->delay(Track::toMicroseconds(seconds));
    return DelayedCall(track);
}

void Tweens::cancel(const Owner& owner, Method method)
{
    // Finds only calls in the list itself, not those that a timeline plays. The extra reference
    // keeps the track alive while stop() destroys its function.
    for (size_t i = 0; i < _tracks.size(); ++i)
        if (const auto* call = dynamic_cast<CallTrack*>(_tracks[i].get());
            call && &call->owner == &owner && call->method == method)
            Ref(_tracks[i])->stop();
}

bool Tweens::isCallPending(const Owner& owner, Method method) const
{
    return std::ranges::any_of(_tracks, [&](const Ref<Track>& track) {
        const auto* call = dynamic_cast<const CallTrack*>(track.get());
        // A call that is just running has begun and has a duration of 0, so it no longer counts as
        // pending.
        return call && &call->owner == &owner && call->method == method && call->isUnfinished();
    });
}

bool Tweens::hasRunningTween(const Owner& target) const
{
    const auto [first, last] = _tweensByTarget.equal_range(&target);
    return std::any_of(first, last, [](const auto& entry) { return entry.second->isRunning(); });
}

void Tweens::stop(const Owner& target)
{
    for (const auto& track : tweensOf(&target))
        track->stop();
}

void Tweens::registerTrack(TweenTrack& track)
{
    _tweensByTarget.emplace(track.targetId(), &track);
}

void Tweens::unregisterTrack(TweenTrack& track)
{
    // Several tracks can share a key, so the entry is found by the track's own address.
    const auto [first, last] = _tweensByTarget.equal_range(track.targetId());
    const auto found = std::find_if(first, last, [&](const auto& entry) { return entry.second == &track; });
    if (found != last)
        _tweensByTarget.erase(found);
}

std::vector<Ref<TweenTrack>> Tweens::tweensOf(const void* target) const
{
    std::vector<Ref<TweenTrack>> all;
    const auto [first, last] = _tweensByTarget.equal_range(target);
    std::for_each(first, last, [&](const auto& entry) { all.emplace_back(entry.second); });
    return all;
}

// The owner passes itself on: once its lifetime has ended, the track counts as cancelled and a
// later update() removes it.
Tween Owner::tween(DisplayObject& target, double seconds, const DisplayValues& to, const Ease& ease)
{
    return Tweens::current().tween(*this, target, seconds, to, ease);
}
Tween Owner::tweenFrom(DisplayObject& target, double seconds, const DisplayValues& from, const Ease& ease)
{
    return Tweens::current().tweenFrom(*this, target, seconds, from, ease);
}
Tween Owner::tween(double& number, double seconds, double to, const Ease& ease)
{
    return Tweens::current().tween(*this, number, seconds, to, ease);
}
Tween Owner::tween(std::vector<double>& list, double seconds, const std::vector<double>& to, const Ease& ease)
{
    return Tweens::current().tween(*this, list, seconds, to, ease);
}
Tween Owner::tween(std::function<void(double)> function, double seconds, double from, double to, const Ease& ease)
{
    return Tweens::current().tween(*this, std::move(function), seconds, from, to, ease);
}
Timeline Owner::timeline()
{
    return Tweens::current().timeline(*this);
}
Tween Owner::tweenProperty(const Owner& target, void* object, const Property& property, double seconds, double to,
                           const Ease& ease)
{
    return Tweens::current().tweenProperty(*this, target, object, property, seconds, to, ease);
}
Tween Owner::tweenMethod(Method method, std::function<void(double)> function, double seconds, double from, double to,
                         const Ease& ease)
{
    return Tweens::current().tweenMethod(*this, method, std::move(function), seconds, from, to, ease);
}
DelayedCall Owner::scheduleCall(double seconds, Call call)
{
    return Tweens::current().later(*this, seconds, std::move(call));
}
// Arguments aren't compared, so this cancels the scheduled calls of the method whatever they would
// pass.
void Owner::cancelCalls(Method method)
{
    Tweens::current().cancel(*this, method);
}
bool Owner::isCallPending(Method method) const
{
    return Tweens::current().isCallPending(*this, method);
}
