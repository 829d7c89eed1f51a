#pragma once

#include "tween/Path.h"

#include <optional>

/// Where a tween takes a display object, or where it comes from; what is not named stays as it is. Named in this order:
/// `{.y = 20, .alpha = 0}`.
struct DisplayValues {
    std::optional<double> x, y;
    Path path; // instead of x and y
    std::optional<double> pivotX, pivotY;
    std::optional<double> width, height;
    std::optional<double> scale; // both ways
    std::optional<double> scaleX, scaleY;
    std::optional<double> rotation, skewX, skewY;
    std::optional<double> alpha;
};
