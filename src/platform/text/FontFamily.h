#pragma once

#include "text/Font.h"

#include <array>
#include <unordered_map>

class Fonts;

/// A font that consists of several files, for example for different scripts. Characters that none of them has are taken
/// from the device's fonts.
class FontFamily : public Font {
public:
    FontFamily(Fonts& fonts, std::vector<const FontFace*> faces);

    void shape(std::u32string_view text, bool hasKerning, std::vector<Letter>& letters) override;
    float capHeight() const override;
    bool isBitmap() const override { return false; }
    float pictureSize(float seenSize, bool isChanging) const override;
    uint32_t look(const GlyphLook& style) override;
    int shifts(uint32_t style) const override;
    const GlyphPicture& picture(const Letter& letter, uint32_t style, int shift) override;

private:
    struct Sign {
        const FontFace* face = nullptr;
        uint32_t glyph = 0;
        float advance = 0;
        bool isKnown = false;
    };

    Fonts& _fonts;
    std::vector<const FontFace*> _faces;
    std::array<Sign, 0x530> _common; // Latin, Greek and Cyrillic
    std::unordered_map<char32_t, Sign> _others;

    const Sign& sign(char32_t character);
    Sign find(char32_t character) const;
    void shapeJoined(std::u32string_view text, size_t from, size_t to, std::vector<Letter>& letters);
};
