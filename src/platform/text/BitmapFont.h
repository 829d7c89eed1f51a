#pragma once

#include "text/Font.h"

#include <optional>
#include <string>
#include <unordered_map>

/// A font whose glyphs are parts of one picture. An XML file describes their positions in pixels:
///
///     <font size="60" capHeight="42">
///         <letter char="A" x="2" y="2" width="40" height="44" left="1" top="-43" advance="41"/>
///         <pair left="A" right="V" by="-4"/>
///     </font>
/// `left` and `top` are the offset of the glyph's picture from its origin on the baseline. Characters without a
/// picture, such as the space, only have an `advance`.
class BitmapFont : public Font {
public:
    /// Returns null and sets `error` if the XML is invalid or a glyph lies outside of the picture.
    static Ref<BitmapFont> read(std::string_view xml, const Ref<Texture>& texture, std::string& error);

    void appendLetters(std::u32string_view text, bool hasKerning, std::vector<Letter>& letters) override;
    float capHeight() const override { return _capHeight; }
    bool isBitmap() const override { return true; }
    float chooseGlyphSize(float, bool) const override { return _size; }
    uint32_t styleId(const GlyphStyle&) override { return 0; }
    int subpixelSteps(uint32_t) const override { return 1; }
    const GlyphPicture& picture(const Letter& letter, uint32_t style, int shift) override;

private:
    struct Glyph {
        GlyphPicture picture;
        float advanceWidth = 0;
    };
    float _size = 1;
    float _capHeight = 0.7f;
    std::unordered_map<char32_t, Glyph> _glyphs;
    std::unordered_map<uint64_t, float> _kerning;

    static uint64_t kerningPairKey(char32_t left, char32_t right) { return static_cast<uint64_t>(left) << 32 | right; }
};
