#pragma once

#include <cstdint>
#include <string>
#include <vector>

/// Finds the parts of a text that are written from right to left, such as Hebrew and Arabic. None of the game's
/// languages are, but names of players and prices of the store can be.
struct Direction {
    /// Returns true for Hebrew and Arabic characters, except their digits: numbers are always written from left to
    /// right.
    static bool isRightToLeft(char32_t character);

    /// Returns the direction level of each character, as in the Unicode bidirectional algorithm: 0 is left to right, 1
    /// right to left, 2 left to right within that. Returns nothing if the whole text is left to right. Mirrors brackets
    /// in `text` that are read from right to left.
    static std::vector<uint8_t> findDirectionLevels(std::u32string& text);
};
