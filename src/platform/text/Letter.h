#pragma once

#include <cstdint>

class FontFace;

/// One sign of a text as a font places it. Lengths are parts of the font size.
struct Letter {
    const FontFace* face = nullptr; // none: a bitmap font's
    uint32_t glyph = 0;
    char32_t character = 0;
    uint32_t start = 0; // the place of its first character in the text
    float advance = 0;
    float x = 0; // where it is drawn, apart from where it stands
    float y = 0;
    uint8_t depth = 0; // as `Direction` tells
};
