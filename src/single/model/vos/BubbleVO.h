#pragma once

#include "base/Owner.h"
#include "codec/Value.h"
#include "display/Geometry.h"

#include <optional>

class DisplayObject;

/// A place on the stage that a tutorial leaves light while all else is dark. It is that of a thing, which takes all
/// touches there: also at the rim of the light, and whatever else lies there.
struct BubbleVO {
    enum class Type { ROUND_RECT, ELLIPSE, RECT, TILE, TILE_SIMPLE, THING }; // the last one as the thing is drawn

    Type type = Type::ROUND_RECT;
    Rect place; // around an ellipse
    double rectRadius = 8;
    double rotation = 0;
    Weak<DisplayObject> thing = {}; // without one a touch reaches what lies there

    /// Where the object is seen; the margin is added to its place and size.
    static BubbleVO around(DisplayObject& object, const Rect& margin, double rectRadius);

    /// Just as it is drawn.
    static BubbleVO of(DisplayObject& thing);

    /// As tables write it: a record, a list of x, y, width and height, or a name under which the layout has one of
    /// these. None for a name that the layout lacks.
    static std::optional<BubbleVO> read(const Value& form);

    bool isOfTile() const { return type == Type::TILE; }
    /// An ellipse in the box, or all of it; its right and lower edge lie outside.
    bool contains(Point point) const;
    /// What a touch there comes down on; none when the thing takes none now.
    DisplayObject* touchedAt(Point point) const;
};
