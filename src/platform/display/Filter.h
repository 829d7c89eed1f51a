#pragma once

#include "base/Ref.h"

#include <vector>

class DisplayObject;
class Painter;

/// Base class of effects that change how a display object and its descendants are drawn. Several objects may share a
/// filter.
class Filter : public RefCounted {
public:
    ~Filter() override;

protected:
    /// Draws the object with the effect. `isChanged` is false if the object's content is the same as in the last frame.
    virtual void draw(Painter& painter, DisplayObject& object, bool isChanged) = 0;
    /// Call this when the filter's properties have changed, so that its objects are drawn again.
    void redraw();
    /// Called after the filter was removed from an object. Filters that keep a picture of each object delete it here.
    virtual void onRemovedFrom(DisplayObject&) {}

private:
    friend class DisplayObject;
    friend class Painter;

    std::vector<DisplayObject*> _filteredObjects;
};
