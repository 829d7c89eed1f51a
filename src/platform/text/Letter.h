#pragma once

#include <cstdint>

class FontFace;

/// A glyph of a text with its position. Lengths are relative to the font size.
struct Letter {
    const FontFace* face = nullptr; // null in a bitmap font
    uint32_t glyph = 0;
    char32_t character = 0;
    uint32_t textIndex = 0; // index of its first character in the text
    float advanceWidth = 0;
    float x = 0; // offset of the drawn glyph from its normal position
    float y = 0;
    uint8_t directionLevel = 0; // from `Direction::findDirectionLevels`: 0 is left to right
};
