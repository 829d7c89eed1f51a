#pragma once

#include "tween/Path.h"

#include <optional>

/// The values of a display object at the end of a tween, or at its start: `{.y = 20, .alpha = 0}`. Properties that are
/// not listed don't change.
struct DisplayValues {
    std::optional<double> x, y;
    Path path; // replaces x and y
    std::optional<double> pivotX, pivotY;
    std::optional<double> width, height;
    std::optional<double> scale; // sets scaleX and scaleY
    std::optional<double> scaleX, scaleY;
    std::optional<double> rotation, skewX, skewY;
    std::optional<double> alpha;
};
