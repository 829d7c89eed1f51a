#pragma once

#include "display/Geometry.h"

#include <string>
#include <vector>

class Container;
class TextField;

/// Finds faults in the layout of a panel: texts that are too small, overlap, are covered by the close button or a coin,
/// or extend beyond the screen; and buttons too close to the panel's frame.
struct PanelFaults {
    static constexpr double MIN_LETTER_SIZE = 18; // smallest size of letters, in stage units: 1.7 mm on a phone

    /// Smallest distance between the lowest button and the frame, in stage units.
    static constexpr double MIN_BOTTOM_MARGIN = 20;

    /// The bounds of a text's letters, in the coordinates of the text.
    static Rect letterBounds(const TextField& text);

    /// Returns a description of each fault.
    static std::vector<std::string> find(const Container& panel);
};
