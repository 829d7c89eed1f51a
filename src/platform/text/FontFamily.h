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

    void appendLetters(std::u32string_view text, bool hasKerning, std::vector<Letter>& letters) override;
    float capHeight() const override;
    bool isBitmap() const override { return false; }
    float chooseGlyphSize(float seenSize, bool isChanging) const override;
    uint32_t styleId(const GlyphStyle& style) override;
    int subpixelSteps(uint32_t style) const override;
    const GlyphPicture& picture(const Letter& letter, uint32_t style, int shift) override;

private:
    struct CharacterInfo {
        const FontFace* face = nullptr;
        uint32_t glyph = 0;
        float advanceWidth = 0;
        bool isKnown = false;
    };

    Fonts& _fonts;
    std::vector<const FontFace*> _faces;
    std::array<CharacterInfo, 0x530> _commonCharacters; // Latin, Greek and Cyrillic
    std::unordered_map<char32_t, CharacterInfo> _otherCharacters;

    const CharacterInfo& characterInfo(char32_t character);
    CharacterInfo findCharacter(char32_t character) const;
    void shapeWithNeighbours(std::u32string_view text, size_t from, size_t to, std::vector<Letter>& letters);
};
