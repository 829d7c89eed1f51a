#pragma once

#include "codec/Value.h"
#include "display/Geometry.h"

#include <optional>

class DisplayObject;

/// A place on the stage that a tutorial leaves light while all else is dark.
struct BubbleVO {
    enum class Type { ROUND_RECT, ELLIPSE, RECT, TILE, TILE_SIMPLE };

    Type type = Type::ROUND_RECT;
    Rect place; // around an ellipse
    double rectRadius = 8;
    double rotation = 0;

    /// Where the object is seen; the margin is added to its place and size.
    static BubbleVO around(const DisplayObject& object, const Rect& margin, double rectRadius);

    /// As tables write it: a record, a list of x, y, width and height, or a name under which the layout has one of
    /// these. None for a name that the layout lacks.
    static std::optional<BubbleVO> read(const Value& form);

    /// An ellipse in the box, or all of it; its right and lower edge lie outside.
    bool contains(Point point) const;
};
