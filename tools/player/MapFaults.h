#pragma once

#include <string>
#include <vector>

/// Finds faults of the map that is shown. Each function returns a description of each fault.
struct MapFaults {
    static constexpr double MIN_TOUCHABLE_PART = 0.75; // part of a map element's picture that has to take taps
    static constexpr double MAX_COVERED_PART = 0.22; // part of a text or sign that may be covered: it can still be read

    /// Checks that the map covers the whole screen in its present position.
    static std::vector<std::string> checkMapFillsScreen();
    /// Checks that each level, house and gate can be dragged to a position where it takes taps and its whole sign is
    /// visible. The map has to be touchable; its position is restored.
    static std::vector<std::string> checkControlsAreTappable();
    /// Checks that the next level or house takes taps, and that no bar, button or speech bubble covers its number, its
    /// sign or the arrow.
    static std::vector<std::string> checkNextStep();
    /// Checks that the guide, the bird that speaks to the player, covers no number, counter or sign, wherever he can
    /// stand.
    static std::vector<std::string> checkGuide();
    /// Finds signs that are partly visible, but too little to be read: the number and the stars of the next level and
    /// its neighbours, the counter of a treasure, the sign or the items of a house or gate.
    static std::vector<std::string> findCutOffSigns();
    /// Checks that friends, the arrow, the merchant's times and the map's signs don't cover each other, and that bars
    /// don't cover them when the map is dragged to its edges.
    static std::vector<std::string> checkOverlaps();
};
