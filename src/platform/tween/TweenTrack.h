#pragma once

#include "tween/DisplayValues.h"
#include "tween/Ease.h"
#include "tween/Property.h"
#include "tween/Track.h"

#include <memory>

/// Moves numbers of one object.
class TweenTrack : public Track {
public:
    struct Target {
        const void* key; // by which others find its tweens
        void* object;    // as the properties expect it
        const Lifetime& life;
        Method method{}; // when the target is a method that takes the number
    };

    TweenTrack(Owner& owner, const Target& target, double seconds, const Ease& ease);
    ~TweenTrack() override;

    /// Reads where the number is when the tween starts.
    void add(const Property& property, double to, size_t index = 0);
    void addFrom(const Property& property, double from, double to);
    void setFunction(std::function<void(double)> function, double from, double to);
    void setValues(const DisplayValues& values);
    void setValuesFrom(const DisplayValues& values);

    const void* key() const { return _key; }
    bool isGone() const override { return Track::isGone() || _targetLife.isOver(); }
    /// Puts the target back to where it was before the start.
    void rewind() override;
    /// Numbers that others move as well belong to this one from now on.
    void replaceOthers();

protected:
    void begin() override;
    void show(int64_t time) override;
    void takeOver() override;

private:
    struct Channel {
        const Property* property;
        size_t index;
        double from, to;
        bool isFromGiven;
        bool isTaken; // by a newer tween
    };

    const void* const _key;
    void* const _object;
    const Lifetime _targetLife;
    const Method _method;
    const Ease _ease;
    std::vector<Channel> _channels;
    std::function<void(double)> _function;
    std::unique_ptr<Path> _path; // of the first two channels, x and y
    bool _isPathFrom = false;

    bool isSame(const Channel& mine, const TweenTrack& other, const Channel& its) const;
    bool giveUp(const TweenTrack& newer);
};
