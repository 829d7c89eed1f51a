#pragma once

#include "display/Geometry.h"

class DisplayObject;

/// A place on the stage that a tutorial leaves light while all else is dark.
struct BubbleVO {
    enum class Type { ROUND_RECT, ELLIPSE, RECT };

    Type type = Type::ROUND_RECT;
    Rect place; // around an ellipse
    double rectRadius = 8;
    double rotation = 0;

    /// Where the object is seen; the margin is added to its place and size.
    static BubbleVO around(const DisplayObject& object, const Rect& margin, double rectRadius);

    /// Of the box, but for an ellipse, whose own line counts.
    bool contains(Point point) const;
};
