#pragma once

#include "display/DisplayObject.h"

#include <vector>

/// One finger, or the mouse, from the moment it comes down until it leaves.
struct Touch {
    enum class Phase { HOVER, BEGAN, MOVED, ENDED, RESTING };

    int id = 0;
    Phase phase = Phase::BEGAN;
    Point place;     // on the stage
    Point before;    // where it was at its last event
    Point speed;     // its way in a sixtieth of a second, while it moves
    double time = 0; // of this event, in seconds
    /// What it came down on, then its parents up to the stage, as they were at that moment.
    std::vector<Ref<DisplayObject>> path;

    DisplayObject* target() const { return path.empty() ? nullptr : path.front().get(); }
    bool isOn(const DisplayObject& object) const;
    Point placeIn(const DisplayObject& space) const { return space.fromGlobal(place); }
    Point beforeIn(const DisplayObject& space) const { return space.fromGlobal(before); }
    Point speedIn(const DisplayObject& space) const { return placeIn(space) - space.fromGlobal(place - speed); }
};

/// Reaches the object that a touch came down on and all its parents, and lists all touches of the screen; those that
/// did not change rest. An object whose last touch was taken away (the pointer left it, or the system cancelled the
/// touch) gets one event in which it has none.
struct TouchEvent {
    static constexpr EventType<TouchEvent> TOUCH{"touch"};

    const std::vector<Touch>& touches;

    /// The first touch on the object or on something in it; none when there is none.
    const Touch* on(const DisplayObject& object) const;
    const Touch* on(const DisplayObject& object, Touch::Phase phase) const;
    std::vector<const Touch*> allOn(const DisplayObject& object) const;
};
