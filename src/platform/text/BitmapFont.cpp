/*
 * Builds a font from an XML description and a picture that contains all letters. `read` converts
 * each letter's place in the picture to texture coordinates, and divides advance widths and
 * kerning by the font's size, so that they apply to any text size. `appendLetters` then turns text
 * into letters with these widths, and `picture` returns what to draw for one of them. Both rely on
 * the glyphs that `read` has stored.
 */
#include "text/BitmapFont.h"

#include "display/Texture.h"
#include "text/Utf8.h"

#include <cmath>
#include <pugixml.hpp>

namespace {

// Returns 0 unless the attribute contains exactly one character, so a missing or empty one also
// gives 0.
char32_t readCharacter(const pugi::xml_attribute& attribute)
{
    std::u32string characters;
    decodeUtf8(attribute.as_string(), characters);
    return characters.size() == 1 ? characters[0] : 0;
}

} // namespace

Ref<BitmapFont> BitmapFont::read(std::string_view xml, const Ref<Texture>& texture, std::string& error)
{
    pugi::xml_document document;
    const auto result = document.load_buffer(xml.data(), xml.size());
    const pugi::xml_node root = document.child("font");
    const float size = root.attribute("size").as_float();
    // A missing size is read as 0 and fails here, too. The comparison is negated so that it also
    // catches a NaN.
    if (!result || !(size > 0 && std::isfinite(size)) || !texture) {
        error = !result ? result.description() : !texture ? "no picture" : "no <font> with a size";
        return nullptr;
    }

    const Ref<BitmapFont> font = make<BitmapFont>();
    font->_size = size;
    // Kept as a fraction of the size: 36 at size 50 is 0.72. Without the attribute it is 0.7.
    font->_capHeight = root.attribute("capHeight").as_float(0.7f * size) / size;
    const double pageWidth = texture->pagePixelWidth(), pageHeight = texture->pagePixelHeight();
    const Rect &onPage = texture->areaInPage(), &area = texture->storedArea();
    // `x0` and `y0` are where the corner of the whole picture would lie on the texture page, in
    // pixels. The stored area may begin further inside, so its offset is subtracted: if it lies at
    // 100 on the page and begins at 4 with a scale of 2, `x0` is 92. A letter at 10 then starts at
    // 102.
    const double x0 = onPage.x * pageWidth - area.x * texture->scale(), width = texture->width() * texture->scale();
    const double y0 = onPage.y * pageHeight - area.y * texture->scale(), height = texture->height() * texture->scale();
    for (const pugi::xml_node node : root.children("letter")) {
        const char32_t character = readCharacter(node.attribute("char"));
        const Rect place{node.attribute("x").as_double(), node.attribute("y").as_double(),
                         node.attribute("width").as_double(), node.attribute("height").as_double()};
        // Half a pixel of tolerance allows for rounding in the picture's scaled size.
        const bool isInside =
            place.x >= 0 && place.y >= 0 && place.right() <= width + 0.5 && place.bottom() <= height + 0.5;
        // A single bad letter makes the whole font fail.
        if (character == 0 || !isInside) {
            error = "letter \"" + std::string(node.attribute("char").as_string()) +
                    "\" lies outside the picture or is none";
            return nullptr;
        }
        Glyph& sign = font->_glyphs[character];
        sign.advanceWidth = node.attribute("advance").as_float() / size;
        // A letter without an area, such as a space, has just an advance width. Its picture stays
        // empty.
        if (place.isEmpty())
            continue;
        sign.picture = {texture,
                        node.attribute("left").as_float(),
                        node.attribute("top").as_float(),
                        static_cast<float>(place.width),
                        static_cast<float>(place.height),
                        static_cast<float>((x0 + place.x) / pageWidth),
                        static_cast<float>((y0 + place.y) / pageHeight),
                        static_cast<float>((x0 + place.right()) / pageWidth),
                        static_cast<float>((y0 + place.bottom()) / pageHeight)};
    }
    // Stored relative to the size, like the advance widths: -2 at size 40 becomes -0.05.
    for (const pugi::xml_node node : root.children("pair"))
        font->_kerning[kerningPairKey(readCharacter(node.attribute("left")), readCharacter(node.attribute("right")))] =
            node.attribute("by").as_float() / size;
    return font;
}

void BitmapFont::appendLetters(std::u32string_view text, bool hasKerning, std::vector<Letter>& letters)
{
    const size_t first = letters.size();
    for (size_t i = 0; i < text.size(); ++i) {
        const auto sign = _glyphs.find(text[i]);
        // Characters without a glyph are skipped, but `i` still counts them, so each letter keeps
        // its index in `text`. If "A?V" has no "?", A and V get the indexes 0 and 2 and are kerned
        // as neighbours.
        if (sign == _glyphs.end())
            continue;
        // Kerning changes the advance of the letter before, which is already in the list.
        // Comparing with `first` keeps letters of earlier calls unchanged.
        if (hasKerning && letters.size() > first)
            if (const auto kerning = _kerning.find(kerningPairKey(letters.back().character, text[i]));
                kerning != _kerning.end())
                letters.back().advanceWidth += kerning->second;
        letters.push_back({nullptr, 0, text[i], static_cast<uint32_t>(i), sign->second.advanceWidth});
    }
}

const GlyphPicture& BitmapFont::picture(const Letter& letter, uint32_t, int)
{
    // The other arguments are ignored, as there is one picture per character. The letter should
    // come from `appendLetters` of this font, since `[]` would add an empty glyph for an unknown
    // character.
    return _glyphs[letter.character].picture;
}
