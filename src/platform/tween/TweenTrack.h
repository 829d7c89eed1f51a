#pragma once

#include "tween/DisplayValues.h"
#include "tween/Ease.h"
#include "tween/Property.h"
#include "tween/Track.h"

#include <memory>

/// Animates one or several numbers of one object.
class TweenTrack : public Track {
public:
    struct Target {
        const void* key; // identifies the target: tweens with the same key can replace each other
        void* object;    // the pointer that is passed to the properties
        const Lifetime& lifetime;
        Method method{}; // set if each number is passed to a method instead
    };

    TweenTrack(Owner& owner, const Target& target, double seconds, const Ease& ease);
    ~TweenTrack() override;

    /// Animates a property from its value at the start of the tween.
    void add(const Property& property, double to, size_t index = 0);
    void addFromTo(const Property& property, double from, double to);
    void setFunction(std::function<void(double)> function, double from, double to);
    void setEndValues(const DisplayValues& values);
    void setStartValues(const DisplayValues& values);

    const void* targetId() const { return _targetId; }
    bool isCancelled() const override { return Track::isCancelled() || _targetLifetime.hasEnded(); }
    /// Restores the target's values from before the start.
    void rewind() override;
    /// Stops other tweens from changing the same numbers.
    void replaceOtherTweens();

protected:
    void readStartValues() override;
    void apply(int64_t time) override;
    void onTrackStarted() override;

private:
    struct Channel {
        const Property* property;
        size_t index;
        double from, to;
        bool hasStartValue;
        bool isReplaced; // a newer tween changes this number
    };

    const void* const _targetId;
    void* const _object;
    const Lifetime _targetLifetime;
    const Method _method;
    const Ease _ease;
    std::vector<Channel> _channels;
    std::function<void(double)> _function;
    std::unique_ptr<Path> _path; // if set, the first two channels are x and y on this path
    bool _isPathReversed = false;

    bool changesSameNumber(const Channel& mine, const TweenTrack& other, const Channel& its) const;
    bool markReplacedChannels(const TweenTrack& newer);
};
