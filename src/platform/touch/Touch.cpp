/*
 * Finds the touches of an event that belong to an object, by looking for the object in the path of
 * each touch.
 */
#include "touch/Touch.h"

#include <algorithm>

bool Touch::isOn(const DisplayObject& object) const
{
    // Compares identity, not position: a pressed finger that has slid off the object still counts,
    // because moves leave `path` as it is.
    return std::ranges::find(path, &object, &Ref<DisplayObject>::get) != path.end();
}

const Touch* TouchEvent::findTouch(const DisplayObject& object) const
{
    const auto touch = std::ranges::find_if(touches, [&](const Touch& touch) { return touch.isOn(object); });
    return touch == touches.end() ? nullptr : &*touch;
}

const Touch* TouchEvent::findTouch(const DisplayObject& object, Touch::Phase phase) const
{
    const auto touch =
        std::ranges::find_if(touches, [&](const Touch& touch) { return touch.phase == phase && touch.isOn(object); });
    return touch == touches.end() ? nullptr : &*touch;
}

std::vector<const Touch*> TouchEvent::findTouches(const DisplayObject& object) const
{
    std::vector<const Touch*> found;
    // The pointers lead into the event's list, so they must not be kept after the event.
    for (const Touch& touch : touches)
        if (touch.isOn(object))
            found.push_back(&touch);
    return found;
}
