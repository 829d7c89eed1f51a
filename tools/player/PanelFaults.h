#pragma once

#include "display/Geometry.h"

#include <string>
#include <vector>

class Container;
class TextField;

/// What a picky player sees in a panel: a text that is too small, lies over another, lies below the cross or a coin, or
/// goes beyond the screen's edge; a button that lies on the frame, or nearly so.
struct PanelFaults {
    static constexpr double SMALLEST = 18; // letters' size in stage units, 1.7 mm on a phone

    static constexpr double PAPER = 20; // below the lowest button

    /// What a text's letters fill, in its own space.
    static Rect lettersOf(const TextField& text);

    /// A line for each of them.
    static std::vector<std::string> find(const Container& panel);
};
