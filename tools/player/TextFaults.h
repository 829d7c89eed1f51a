#pragma once

#include <string>
#include <vector>

class DisplayObject;

/// What a player cannot read well among the texts of a view: too small, one over another, beyond the screen's edge.
struct TextFaults {
    static constexpr double SMALLEST = 18; // letters' size in stage units, 1.7 mm on a phone

    /// A line for each of them.
    static std::vector<std::string> find(const DisplayObject& view);
};
