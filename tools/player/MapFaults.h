#pragma once

#include <string>
#include <vector>

/// What a player could not do on the map that is shown, though it must always be possible.
struct MapFaults {
    static constexpr double FREE = 0.75;   // of a place's face, which takes its taps
    static constexpr double HIDDEN = 0.22; // of a text or a sign, which can still be read

    /// The ground covers the screen just now, and a finger anywhere finds something.
    static std::vector<std::string> ofGround();
    /// Each place that is there can be dragged to where most of its face takes taps, whatever lies beside it, and where
    /// its whole sign is seen. The map has to take taps; it lies as before afterwards.
    static std::vector<std::string> ofPlaces();
    /// The next level, or the house that the arrow points at, takes taps and is seen just now with its number or sign
    /// and the arrow: no bar, no button and no speech of the guide covers them.
    static std::vector<std::string> ofNextStep();
    /// Wherever the guide stands, he hides no number, no counter and no sign.
    static std::vector<std::string> ofGuide();
    /// Friends, the arrow and the merchant's times hide nothing, and nothing hides them, not even the screen's bars when
    /// the map is dragged to its ends.
    static std::vector<std::string> ofRooms();
};
