#pragma once

#include <string>
#include <vector>

class DisplayObject;

/// Finds texts and buttons that are partly covered by other views or that extend beyond the screen. It compares
/// pictures with and without the covering views, since many of those are transparent where they overlap.
struct CoverFaults {
    /// Returns a description of each covered text or button on the screen. Skips what lies below a modal panel and what
    /// is moving. Takes a tenth of a second of game time.
    static std::vector<std::string> find();
    /// Checks only the texts and buttons in this view.
    static std::vector<std::string> findIn(DisplayObject& view);
};
