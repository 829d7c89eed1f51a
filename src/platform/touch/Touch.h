#pragma once

#include "display/DisplayObject.h"

#include <vector>

/// A touch by a finger or by the mouse, from the press to the release.
struct Touch {
    enum class Phase { HOVER, BEGAN, MOVED, ENDED, RESTING };

    int id = 0;
    Phase phase = Phase::BEGAN;
    Point position;         // on the display stage
    Point previousPosition; // at the previous event of this touch
    Point speed;            // stage units in a sixtieth of a second; 0 while the finger rests
    /// When this event happened, in seconds. A slow frame sends several events of a finger, so this can differ from the
    /// time of `Clock`, which stands still within a frame.
    double time = 0;
    /// The touched object, then its parents up to the display stage, as they were at the press.
    std::vector<Ref<DisplayObject>> path;

    DisplayObject* target() const { return path.empty() ? nullptr : path.front().get(); }
    bool isOn(const DisplayObject& object) const;
    Point positionIn(const DisplayObject& space) const { return space.fromGlobal(position); }
    Point previousPositionIn(const DisplayObject& space) const { return space.fromGlobal(previousPosition); }
    Point speedIn(const DisplayObject& space) const { return positionIn(space) - space.fromGlobal(position - speed); }
};

/// Sent to the touched object and all its parents. Lists all touches on the screen; unchanged ones have the phase
/// `RESTING`. If the last touch of an object is cancelled or claimed by another object, the object gets one event
/// without a touch on it.
struct TouchEvent {
    static constexpr EventType<TouchEvent> TOUCH{"touch"};

    const std::vector<Touch>& touches;

    /// The first touch on the object or on one of its children, or null.
    const Touch* findTouch(const DisplayObject& object) const;
    const Touch* findTouch(const DisplayObject& object, Touch::Phase phase) const;
    std::vector<const Touch*> findTouches(const DisplayObject& object) const;
};
