#pragma once

#include "text/Letter.h"

#include <array>
#include <filesystem>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

/// How a letter is drawn, in pixels.
struct GlyphLook {
    float size = 12;
    float spread = 0; // by how much it is made thicker all round
    float blur = 0;   // how far its edge is softened
    bool isBold = false;
    bool isSlanted = false;
    friend bool operator==(const GlyphLook&, const GlyphLook&) = default;
};

/// How much of each pixel a letter covers. Left and top count from the place where the letter stands on its line.
struct GlyphImage {
    int left = 0;
    int top = 0;
    int width = 0;
    int height = 0;
    std::vector<uint8_t> cover;
};

/// One font file: which characters it has, how they are placed and what they look like.
class FontFace {
public:
    /// None when the file is missing, broken or no font that can be drawn at every size.
    static std::unique_ptr<FontFace> open(const std::filesystem::path& file);
    ~FontFace();

    /// 0 when the font lacks the character.
    uint32_t glyph(char32_t character) const;
    float advance(uint32_t glyph) const;
    /// By how much two characters move together, or apart.
    float kerning(char32_t left, char32_t right) const;
    /// Places a text whose letters depend on each other, such as Arabic or Hindi, in the order in which it is read.
    void shape(std::u32string_view text, uint32_t start, std::vector<Letter>& letters) const;

    float capHeight() const { return _capHeight; }

    /// Shift moves the letter to the right by a part of a pixel.
    GlyphImage draw(uint32_t glyph, const GlyphLook& look, float shift) const;

private:
    struct Handles;
    struct Pair {
        char32_t left = 0, right = 0;
        float kerning = 0;
    };
    std::unique_ptr<Handles> _handles;
    float _unit = 1; // of the font's own measures, in font sizes
    float _capHeight = 0.7f;
    bool _isBold = false;
    mutable std::array<Pair, 1024> _pairs; // those met last

    explicit FontFace(std::unique_ptr<Handles> handles);
    float findKerning(char32_t left, char32_t right) const;
};
