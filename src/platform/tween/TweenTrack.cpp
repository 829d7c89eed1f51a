/*
 * Moves the numbers of one target from start to end values, with one channel per number. A track
 * first gets its channels and is then started; start values that weren't given are read only at
 * that moment, so a delayed tween begins from what the target holds then. Each step turns the time
 * into an eased fraction and writes the channels that no newer tween has taken over. Tracks of the
 * same target find each other through the index in Tweens.
 */
#include "tween/TweenTrack.h"

#include "display/DisplayObject.h"
#include "tween/Tweens.h"

#include <algorithm>
#include <cmath>

namespace {

using D = DisplayObject;

struct PropertyMapping {
    std::optional<double> DisplayValues::*value;
    const Property* property;
};

// Gives one address per pair of getter and setter, so that changesSameNumber can compare
// properties by pointer.
template <auto READ, auto WRITE>
constexpr const Property* OF = &PropertyOf<READ, WRITE>::VALUE;

constexpr const Property* X = OF<&D::x, &D::setX>;
constexpr const Property* Y = OF<&D::y, &D::setY>;

// The order matters, since channels are written in it: with scale 2 and scaleX 3, scaleX is set to
// 2 and then to 3, so the more specific value wins.
constexpr PropertyMapping PROPERTY_MAPPINGS[] = {
    {&DisplayValues::pivotX, OF<&D::pivotX, &D::setPivotX>},
    {&DisplayValues::pivotY, OF<&D::pivotY, &D::setPivotY>},
    {&DisplayValues::width, OF<&D::width, &D::setWidth>},
    {&DisplayValues::height, OF<&D::height, &D::setHeight>},
    {&DisplayValues::scale, OF<&D::scaleX, &D::setScaleX>},
    {&DisplayValues::scale, OF<&D::scaleY, &D::setScaleY>},
    {&DisplayValues::scaleX, OF<&D::scaleX, &D::setScaleX>},
    {&DisplayValues::scaleY, OF<&D::scaleY, &D::setScaleY>},
    {&DisplayValues::rotation, OF<&D::rotation, &D::setRotation>},
    {&DisplayValues::skewX, OF<&D::skewX, &D::setSkewX>},
    {&DisplayValues::skewY, OF<&D::skewY, &D::setSkewY>},
    {&DisplayValues::alpha, OF<&D::alpha, &D::setAlpha>},
};

/// Calls a function for each value that is set. For a path these are the x and y of its end.
template <class F>
void forEachProperty(const DisplayValues& values, F function)
{
    // A path yields both x and y, and yields them first: readStartValues and apply take channels 0
    // and 1 as the place on the path.
    const bool isOnPath = !values.path.isEmpty();
    if (isOnPath || values.x)
        function(*X, isOnPath ? values.path.end().x : *values.x);
    if (isOnPath || values.y)
        function(*Y, isOnPath ? values.path.end().y : *values.y);
    for (const PropertyMapping& named : PROPERTY_MAPPINGS)
        if (const auto& value = values.*named.value; value && !std::isnan(*value))
            function(*named.property, *value);
}

} // namespace

TweenTrack::TweenTrack(Owner& owner, const Target& target, double seconds, const Ease& ease)
    : Track(owner),
      _targetId(target.key),
      _object(target.object),
      _targetLifetime(target.lifetime),
      _method(target.method),
      _ease(ease)
{
    duration = toMicroseconds(seconds);
    Tweens::current().registerTrack(*this);
}

TweenTrack::~TweenTrack()
{
    if (Tweens::exists())
        Tweens::current().unregisterTrack(*this);
}

void TweenTrack::add(const Property& property, double to, size_t index)
{
    _channels.push_back({&property, index, 0, to, false, false});
}

void TweenTrack::addFromTo(const Property& property, double from, double to)
{
    _channels.push_back({&property, 0, from, to, true, false});
}

void TweenTrack::setFunction(std::function<void(double)> function, double from, double to)
{
    // Both functions are null, so nothing may read or write through this channel: its start value
    // is given, and apply and rewind check _function first.
    static constexpr Property FUNCTION_PROPERTY{};
    _function = std::move(function);
    addFromTo(FUNCTION_PROPERTY, from, to);
}

void TweenTrack::setEndValues(const DisplayValues& values)
{
    if (!values.path.isEmpty())
        _path = std::make_unique<Path>(values.path);
    forEachProperty(values, [this](const Property& property, double to) { add(property, to); });
}

void TweenTrack::setStartValues(const DisplayValues& values)
{
    if (!values.path.isEmpty()) {
        _path = std::make_unique<Path>(values.path);
        _path->setStart({X->read(_object, 0), Y->read(_object, 0)});
        _isPathReversed = true;
    }
    forEachProperty(values, [this](const Property& property, double from) {
        addFromTo(property, from, property.read(_object, 0));
    });
    // Written only after all end values were read. With scale 2 and scaleX 3 on an object at 1,
    // writing in between would make the second scaleX channel end at 2 instead of 1.
    for (const Channel& channel : _channels)
        channel.property->write(_object, 0, channel.from);
}

void TweenTrack::readStartValues()
{
    for (Channel& channel : _channels)
        if (!channel.hasStartValue)
            channel.from = channel.property->read(_object, channel.index);
    if (_path && !_isPathReversed)
        _path->setStart({_channels[0].from, _channels[1].from});
}

void TweenTrack::apply(int64_t time)
{
    // A duration of 0 takes the first branch, so there is no division by zero.
    const double part = time >= duration ? 1 : static_cast<double>(time) / static_cast<double>(duration);
    const double eased = part == 0 || part == 1 ? part : _ease(part);
    const auto between = [eased](const Channel& channel) {
        return eased == 1 ? channel.to : channel.from + (channel.to - channel.from) * eased;
    };
    if (_function) {
        if (!_channels[0].isReplaced)
            _function(between(_channels[0]));
        return;
    }
    const Point place = _path ? _path->positionAt(_isPathReversed ? 1 - eased : eased) : Point{};
    for (size_t i = 0; i < _channels.size() && !isCancelled(); ++i) {
        const Channel& channel = _channels[i];
        if (!channel.isReplaced)
            channel.property->write(_object, channel.index,
                                    _path && i < 2 ? (i == 0 ? place.x : place.y) : between(channel));
    }
}

void TweenTrack::rewind()
{
    // Before the start, `from` may not have been read yet, and a cancelled track may have lost its
    // target.
    if (hasBegun() && !isCancelled())
        for (Channel& channel : _channels) {
            channel.isReplaced = false;
            if (!_function)
                channel.property->write(_object, channel.index, channel.from);
        }
    isInstant = false;
    Track::rewind();
}

bool TweenTrack::changesSameNumber(const Channel& mine, const TweenTrack& other, const Channel& its) const
{
    return mine.property == its.property && mine.index == its.index && (!_function || _method == other._method);
}

void TweenTrack::onTrackStarted()
{
    if (!isInstant)
        replaceOtherTweens();
}

void TweenTrack::replaceOtherTweens()
{
    // Delayed and paused tweens are left alone: they claim their numbers when they start or
    // resume. A tween in a timeline only loses its channels and isn't stopped, since the timeline
    // may rewind and play it again.
    for (const Ref<TweenTrack>& other : Tweens::current().tweensOf(_targetId))
        if (other != this && other->isRunning() && other->markReplacedChannels(*this) && !other->isInTimeline())
            other->stop();
}

/// Stops changing the numbers that the newer tween changes, too. Returns true if none is left.
bool TweenTrack::markReplacedChannels(const TweenTrack& newer)
{
    // Marks add up: if one newer tween takes x and a later one takes y, a tween of x and y has
    // nothing left after the second.
    for (Channel& mine : _channels)
        for (const Channel& its : newer._channels)
            mine.isReplaced |= changesSameNumber(mine, newer, its);
    return std::ranges::all_of(_channels, &Channel::isReplaced);
}
