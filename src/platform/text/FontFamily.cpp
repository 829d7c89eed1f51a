/*
 * Turns a paragraph into letters, each with the font file and glyph that show it. Simple
 * characters are looked up one by one and kerned in pairs, while runs that need shaping go to
 * HarfBuzz through FontFace. Both ways share a cached lookup that tries the family's own files,
 * then the device's fonts, and finally an empty box. Drawing is passed on to the atlas of Fonts.
 */
#include "text/FontFamily.h"

#include "text/Direction.h"
#include "text/Fonts.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float MAX_GLYPH_SIZE = 200; // in pixels; larger text is drawn with enlarged glyphs

bool isIn(char32_t c, char32_t first, char32_t last)
{
    return c >= first && c <= last;
}

/// Control characters, which have no glyph.
bool isControlCharacter(char32_t c)
{
    return c < 0x20 || isIn(c, 0x7f, 0x9f) || c == 0xad || isIn(c, 0x200b, 0x200f) || isIn(c, 0x202a, 0x202e) ||
           isIn(c, 0x2060, 0x206f) || isIn(c, 0xfe00, 0xfe0f) || c == 0xfeff || isIn(c, 0xe0000, 0xe0fff);
}

/// Emoji. If no font has them, they are left out instead of drawn as empty boxes.
bool isEmoji(char32_t c)
{
    return isIn(c, 0x2600, 0x27bf) || isIn(c, 0x1f000, 0x1faff);
}

/// Combining marks, such as accents, which are placed above or below the previous letter.
bool isCombiningMark(char32_t c)
{
    if (c < 0x300)
        return false;
    return isIn(c, 0x300, 0x36f) || isIn(c, 0x483, 0x489) || isIn(c, 0x1ab0, 0x1aff) || isIn(c, 0x1dc0, 0x1dff) ||
           isIn(c, 0x20d0, 0x20ff) || isIn(c, 0x3099, 0x309a) || isIn(c, 0xfe20, 0xfe2f);
}

/// Characters whose form or position depends on their neighbours: Hebrew, Arabic, scripts of India and South-East Asia,
/// combining marks. They need the slower `FontFace::appendLetters`.
bool needsShaping(char32_t c)
{
    // A quick way out for Latin text, which makes up none of the ranges below.
    if (c < 0x300)
        return false;
    return Direction::isRightToLeft(c) || isIn(c, 0x900, 0x10ff) || isIn(c, 0x1700, 0x1cff) ||
           isIn(c, 0xa800, 0xabff) || isCombiningMark(c);
}

} // namespace

// The order of the faces is their priority. They are not owned here and must outlive the family.
FontFamily::FontFamily(Fonts& fonts, std::vector<const FontFace*> faces) : _fonts(fonts), _faces(std::move(faces)) {}

void FontFamily::appendLetters(std::u32string_view text, bool hasKerning, std::vector<Letter>& letters)
{
    // Letters that were in the list before this call must not be kerned with the new ones.
    const size_t first = letters.size();
    for (size_t i = 0; i < text.size(); ++i) {
        const char32_t character = text[i];
        // A plain letter before a combining mark is shaped too, since the mark has to be placed
        // relative to it: "e" followed by U+0301 forms one run.
        if (needsShaping(character) || (i + 1 < text.size() && isCombiningMark(text[i + 1]))) {
            size_t end = i + 1;
            while (end < text.size() && needsShaping(text[end]))
                ++end;
            shapeWithNeighbours(text, i, end, letters);
            i = end - 1;
            continue;
        }
        if (isControlCharacter(character))
            continue;
        const CharacterInfo& sign = this->characterInfo(character);
        if (!sign.face)
            continue;
        // The correction goes into the advance of the previous letter, because it changes the gap
        // after it: 0.6 with a kerning of -0.04 becomes 0.56. Different font files have no common
        // kerning.
        if (hasKerning && letters.size() > first && letters.back().face == sign.face)
            letters.back().advanceWidth += sign.face->kerning(letters.back().character, character);
        letters.push_back({sign.face, sign.glyph, character, static_cast<uint32_t>(i), sign.advanceWidth});
    }
}

void FontFamily::shapeWithNeighbours(std::u32string_view text, size_t from, size_t to, std::vector<Letter>& letters)
{
    while (from < to) {
        const FontFace* face = characterInfo(text[from]).face;
        size_t end = from + 1;
        // Marks stay in the run of their base letter even if another file would be chosen for
        // them, because HarfBuzz can only place them together.
        while (end < to && (isCombiningMark(text[end]) || characterInfo(text[end]).face == face))
            ++end;
        if (face)
            face->appendLetters(text.substr(from, end - from), static_cast<uint32_t>(from), letters);
        from = end;
    }
}

const FontFamily::CharacterInfo& FontFamily::characterInfo(char32_t character)
{
    // References to map entries stay valid when others are added, so the result can be returned by
    // reference.
    CharacterInfo& sign =
        character < _commonCharacters.size() ? _commonCharacters[character] : _otherCharacters[character];
    // Failed searches are remembered as well. This matters because looking through the device's
    // fonts can open many files.
    if (!sign.isKnown)
        sign = findCharacter(character);
    return sign;
}

FontFamily::CharacterInfo FontFamily::findCharacter(char32_t character) const
{
    for (const FontFace* face : _faces)
        if (const uint32_t glyph = face->glyphIndex(character))
            return {face, glyph, face->advanceWidth(glyph), true};
    if (const FontFace* face = _fonts.findDeviceFontFace(character)) {
        const uint32_t glyph = face->glyphIndex(character);
        return {face, glyph, face->advanceWidth(glyph), true};
    }
    // A null face makes appendLetters leave the character out. A family without files has no box
    // to draw either.
    if (_faces.empty() || isEmoji(character))
        return {nullptr, 0, 0, true};
    // Glyph 0 stands for unknown characters. It is usually an empty box.
    return {_faces.front(), 0, _faces.front()->advanceWidth(0), true};
}

float FontFamily::capHeight() const
{
    return _faces.empty() ? 0.7f : _faces.front()->capHeight();
}

float FontFamily::chooseGlyphSize(float seenSize, bool isChanging) const
{
    if (isChanging)
        seenSize = std::exp2(std::ceil(std::log2(std::max(seenSize, 8.f)) * 2) / 2);
    // Sizes below 32 are rounded to quarters of a pixel, larger ones to halves: 20.1 becomes 20
    // and 40.3 becomes 40.5.
    const float step = seenSize < 32 ? 4 : 2;
    return std::clamp(std::round(seenSize * step) / step, 1.f, MAX_GLYPH_SIZE);
}

uint32_t FontFamily::styleId(const GlyphStyle& style)
{
    return _fonts.atlas().styleId(style);
}

int FontFamily::subpixelSteps(uint32_t style) const
{
    return _fonts.atlas().subpixelSteps(style);
}

const GlyphPicture& FontFamily::picture(const Letter& letter, uint32_t style, int shift)
{
    // The letter must have a face, which holds for those that appendLetters creates.
    return _fonts.atlas().picture(*letter.face, letter.glyph, style, shift);
}
