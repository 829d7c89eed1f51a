#pragma once

#include "display/Texture.h"
#include "text/FontFace.h"
#include "text/Letter.h"

#include <string_view>
#include <vector>

/// The picture of a glyph in a texture. Sizes are in pixels at the font size for which it was drawn.
struct GlyphPicture {
    Ref<Texture> texture; // null for invisible characters such as the space
    float left = 0;       // offset from the glyph's origin on the baseline
    float top = 0;
    float width = 0;
    float height = 0;
    float u = 0, v = 0, u2 = 0, v2 = 0;
    bool isPending = false; // the picture will be drawn in one of the next frames
};

/// The font of a text: a `FontFamily` from font files, or a `BitmapFont` from a picture.
class Font : public RefCounted {
public:
    /// Appends the glyphs of one paragraph in reading order.
    virtual void appendLetters(std::u32string_view text, bool hasKerning, std::vector<Letter>& letters) = 0;
    virtual float capHeight() const = 0;

    /// Bitmap fonts have only one size and style, and no outline, glow or shadow.
    virtual bool isBitmap() const = 0;
    /// Returns the font size for which glyphs should be drawn if they appear at `seenSize` on the screen, both in
    /// pixels. While a text is being scaled (`isChanging`), only a few sizes are used, so that few glyphs have to be
    /// drawn.
    virtual float chooseGlyphSize(float seenSize, bool isChanging) const = 0;
    /// Returns the style's id, which `picture` needs.
    virtual uint32_t styleId(const GlyphStyle& style) = 0;
    /// The number of subpixel positions for which the style has separate pictures: 1, 2 or 4. Returns 0 for blurred
    /// glyphs, which can be drawn at any position.
    virtual int subpixelSteps(uint32_t style) const = 0;
    /// The result is only valid until the next call.
    virtual const GlyphPicture& picture(const Letter& letter, uint32_t style, int shift) = 0;
};
