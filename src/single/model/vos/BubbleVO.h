#pragma once

#include "display/Geometry.h"

/// A place on the stage that a tutorial leaves light while all else is dark.
struct BubbleVO {
    enum class Type { ROUND_RECT, ELLIPSE, RECT };

    Type type = Type::ROUND_RECT;
    Rect place; // around an ellipse
    double rectRadius = 8;
    double rotation = 0;
};
