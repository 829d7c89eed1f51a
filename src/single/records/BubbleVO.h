#pragma once

#include "base/Owner.h"
#include "codec/Value.h"
#include "display/Geometry.h"

#include <optional>

class DisplayObject;

/// A highlight: an area of the screen that a tutorial leaves bright while it darkens the rest. If the highlight belongs
/// to a display object, that object gets every touch in the area, even if the touch misses its exact shape.
struct BubbleVO {
    /// `OBJECT` has the exact shape of `target`.
    enum class Type { ROUND_RECT, ELLIPSE, RECT, TILE, TILE_SIMPLE, OBJECT };

    Type type = Type::ROUND_RECT;
    Rect bounds; // an ellipse fills this rectangle
    double rectRadius = 8;
    double rotation = 0;
    Weak<DisplayObject> target = {}; // gets the touches; without a target they reach whatever lies in the area

    /// Highlights the rectangle around the object. `margin` is added to the rectangle's position and size.
    static BubbleVO aroundObject(DisplayObject& object, const Rect& margin, double rectRadius);

    static BubbleVO withShapeOf(DisplayObject& thing);

    /// Reads a highlight from the tutorial table: a record, a list of x, y, width and height, or the name under which
    /// the layout has one of these. Returns nothing if the layout lacks the name.
    static std::optional<BubbleVO> read(const Value& form);

    bool isTile() const { return type == Type::TILE; }
    /// Points on the right and lower edge are outside.
    bool contains(Point point) const;
    /// The part of `target` that gets a touch at this point; nullptr if `target` can't be touched now.
    DisplayObject* findTouchedObject(Point point) const;
};
