#pragma once

#include "text/Letter.h"

#include <array>
#include <filesystem>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

/// Size and style in which a glyph is drawn. Lengths are in pixels.
struct GlyphStyle {
    float size = 12;
    float extraThickness = 0; // extra thickness on all sides, for outlines
    float blur = 0;           // width of the blurred edge
    bool isBold = false;
    bool isSlanted = false;
    friend bool operator==(const GlyphStyle&, const GlyphStyle&) = default;
};

/// A drawn glyph, with one byte of opacity per pixel. `left` and `top` are the offset from the glyph's origin on the
/// baseline.
struct GlyphImage {
    int left = 0;
    int top = 0;
    int width = 0;
    int height = 0;
    std::vector<uint8_t> opacity;
};

/// A font file. Provides the metrics of its characters and draws their glyphs.
class FontFace {
public:
    /// Returns null if the file is missing, damaged or not a scalable font.
    static std::unique_ptr<FontFace> open(const std::filesystem::path& file);
    ~FontFace();

    /// Returns the index of the character's glyph, or 0 if the font has none.
    uint32_t glyphIndex(char32_t character) const;
    float advanceWidth(uint32_t glyph) const;
    /// The correction of the distance between two characters, relative to the font size.
    float kerning(char32_t left, char32_t right) const;
    /// Appends the glyphs of a text whose characters change their form with their neighbours, such as Arabic or Hindi,
    /// in reading order. `start` is the index of its first character in the paragraph.
    void appendLetters(std::u32string_view text, uint32_t start, std::vector<Letter>& letters) const;

    float capHeight() const { return _capHeight; }

    /// `shift` moves the glyph to the right, by less than one pixel.
    GlyphImage drawGlyph(uint32_t glyph, const GlyphStyle& style, float shift) const;

private:
    struct Handles;
    struct KerningPair {
        char32_t left = 0, right = 0;
        float kerning = 0;
    };
    std::unique_ptr<Handles> _freeTypeHandles;
    float _fontUnitSize = 1; // converts the font's units to parts of the font size
    float _capHeight = 0.7f;
    bool _isBold = false;
    mutable std::array<KerningPair, 1024> _kerningCache;

    explicit FontFace(std::unique_ptr<Handles> handles);
    float findKerning(char32_t left, char32_t right) const;
};
