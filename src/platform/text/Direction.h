#pragma once

#include <cstdint>
#include <string>
#include <vector>

/// Which parts of a text run from the right, as Hebrew and Arabic do. The game's own languages don't, but the names of
/// players and the prices of stores may.
struct Direction {
    /// Of Hebrew and Arabic. Their digits are none: numbers run from the left everywhere.
    static bool isRightToLeft(char32_t character);

    /// For each character, how deep it lies in parts that run against each other: odd ones run from the right. Nothing
    /// for a text that runs from the left as a whole. Brackets are turned around where they need it.
    static std::vector<uint8_t> resolve(std::u32string& text);
};
