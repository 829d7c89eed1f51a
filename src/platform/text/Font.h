#pragma once

#include "display/Texture.h"
#include "text/FontFace.h"
#include "text/Letter.h"

#include <string_view>
#include <vector>

/// A letter's picture on a texture page. Sizes are in pixels, at the font size in which it was drawn.
struct GlyphPicture {
    Ref<Texture> texture; // none: there is nothing to see, as with a space
    float left = 0;       // from the place where the letter stands on its line
    float top = 0;
    float width = 0;
    float height = 0;
    float u = 0, v = 0, u2 = 0, v2 = 0;
    bool isLate = false; // there will be something to see with one of the next frames
};

/// What a text is written in: a family of font files, or letters that an artist has drawn.
class Font : public Counted {
public:
    /// Places the characters of one paragraph, in the order in which they are read.
    virtual void shape(std::u32string_view text, bool hasKerning, std::vector<Letter>& letters) = 0;
    virtual float capHeight() const = 0;

    /// Artists' letters come in one look, without glow and shadow.
    virtual bool isBitmap() const = 0;
    /// The size in which letters are best drawn when this one is seen, in pixels. While it changes from frame to frame
    /// a few sizes do.
    virtual float pictureSize(float seenSize, bool isChanging) const = 0;
    /// The look's number for `picture`, and into how many parts of a pixel its letters can be shifted: 1, 2 or 4; 0 for
    /// those that are soft enough to lie between pixels.
    virtual uint32_t look(const GlyphLook& look) = 0;
    virtual int shifts(uint32_t look) const = 0;
    /// Valid until the next one is asked for.
    virtual const GlyphPicture& picture(const Letter& letter, uint32_t look, int shift) = 0;
};
