/*
 * Opens a font file with FreeType, which draws the glyphs, and HarfBuzz, which measures and places
 * them. Metrics are returned relative to the font size, while drawGlyph works in pixels: it loads
 * an outline, changes it for the style, renders it and then adds the outer edge and the blur. The
 * const methods still change shared state: the FreeType face, the HarfBuzz buffer, the kerning
 * cache and the stroker that all fonts share. Calls must therefore not overlap, even for different
 * fonts.
 */
#include "text/FontFace.h"

#include <algorithm>
#include <cmath>
#include <ft2build.h>
#include <hb-ft.h>
#include FT_FREETYPE_H
#include FT_GLYPH_H
#include FT_OUTLINE_H
#include FT_STROKER_H
#include FT_TRUETYPE_TABLES_H

namespace {

constexpr float ITALIC_SLANT = 0.2f;
constexpr float BOLD_THICKNESS = 1 / 24.f; // extra thickness, relative to the font size
// Limit for each side of an image, including its margin. Larger glyphs come back as an empty
// image.
constexpr int MAX_GLYPH_IMAGE_SIZE = 2048;

struct Library {
    FT_Library library = nullptr;
    FT_Stroker stroker = nullptr;
    Library()
    {
        if (FT_Init_FreeType(&library) == 0)
            FT_Stroker_New(library, &stroker);
    }
    ~Library()
    {
        // The stroker was created from the library, so it has to go first.
        FT_Stroker_Done(stroker);
        FT_Done_FreeType(library);
    }
};

/// All fonts share one FreeType library, which is closed with the last of them.
std::shared_ptr<Library> openFreeTypeLibrary()
{
    // A weak pointer does not keep the library open by itself. After the last font has closed it,
    // the next font creates a new one.
    static std::weak_ptr<Library> shared;
    auto library = shared.lock();
    if (!library)
        shared = library = std::make_shared<Library>();
    return library;
}

struct GlyphDeleter {
    void operator()(FT_Glyph glyph) const { FT_Done_Glyph(glyph); }
};
using OwnedGlyph = std::unique_ptr<FT_GlyphRec_, GlyphDeleter>;

// FreeType counts in 1/64 of a pixel: 1.5 pixels become 96.
FT_Pos toFixedPoint(float pixels)
{
    return std::lround(pixels * 64);
}

/// Draws the glyph into the image, above what it already contains.
void drawInto(GlyphImage& image, FT_Glyph outline)
{
    // FreeType replaces the pointer with a new bitmap glyph and, because of the last argument,
    // leaves the outline alone. The caller still owns the outline and may need it again for the
    // stroke.
    FT_Glyph rendered = outline;
    if (FT_Glyph_To_Bitmap(&rendered, FT_RENDER_MODE_NORMAL, nullptr, false) != 0)
        return;
    const OwnedGlyph owned(rendered);
    const auto* glyph = reinterpret_cast<FT_BitmapGlyph>(rendered);
    const FT_Bitmap& bitmap = glyph->bitmap;
    // The two have opposite senses, because FreeType's top points up and the image's top points
    // down. With image.top = -43 and glyph->top = 40, top is -3, so bitmap row 0 lands in image
    // row 3.
    const int left = glyph->left - image.left, top = image.top + glyph->top; // position of the bitmap in the image
    const int first = std::max(0, -left), end = std::min(static_cast<int>(bitmap.width), image.width - left);
    for (int y = std::max(0, top); y < std::min(static_cast<int>(bitmap.rows), image.height + top); ++y) {
        const uint8_t* from = bitmap.buffer + static_cast<ptrdiff_t>(y) * bitmap.pitch;
        uint8_t* to = &image.opacity[static_cast<size_t>(y - top) * image.width];
        // Taking the larger value keeps pixels that both the letter and its edge cover from being
        // added up beyond 255.
        for (int x = first; x < end; ++x)
            to[x + left] = std::max(to[x + left], from[x]);
    }
}

/// Returns the weights of a Gaussian blur: of the pixel itself, then of its neighbours on one side.
std::vector<float> blurWeights(float blur)
{
    // The blur must be greater than 0, as the deviation is a divisor. A blur of 2 gives a
    // deviation of 1 and the weights 0.403, 0.244 and 0.054.
    const float deviation = blur / 2;
    std::vector<float> weights;
    float sum = 0;
    for (int i = 0; i <= static_cast<int>(std::ceil(blur)); ++i) {
        weights.push_back(std::exp(-0.5f * i * i / (deviation * deviation)));
        // Neighbours count twice because their weight is used on both sides. The weights then add
        // up to 1, and fully covered areas keep their opacity.
        sum += weights.back() * (i == 0 ? 1 : 2);
    }
    for (float& weight : weights)
        weight /= sum;
    return weights;
}

// A Gaussian blur can be split into a pass along the rows and one along the columns, which costs
// far less than adding up a whole square of neighbours for each pixel.
void blurImage(GlyphImage& image, float blur)
{
    const std::vector<float> weights = blurWeights(blur);
    const int reach = static_cast<int>(weights.size()) - 1;
    // Adds whole rows to each other, so that the compiler can use vector instructions. An empty margin avoids checks at
    // the edges.
    const int width = image.width + 2 * reach;
    const auto line = [width, reach](std::vector<float>& lines, int y) {
        return &lines[static_cast<size_t>(y + reach) * width + reach];
    };
    const size_t size = static_cast<size_t>(width) * (image.height + 2 * reach);
    std::vector<float> sharp(size), soft(size);
    for (int y = 0; y < image.height; ++y)
        std::copy_n(&image.opacity[static_cast<size_t>(y) * image.width], image.width, line(sharp, y));
    // Adds to what the target already contains, so the caller has to fill it first. A step of 1
    // reads neighbours in the same row, a step of one row width those above and below.
    const auto blurLine = [&](const float* from, int step, float* to) {
        for (int k = -reach; k <= reach; ++k) {
            const float* neighbour = from + k * step;
            const float weight = weights[std::abs(k)];
            for (int x = 0; x < image.width; ++x)
                to[x] += weight * neighbour[x];
        }
    };
    for (int y = 0; y < image.height; ++y)
        blurLine(line(sharp, y), 1, line(soft, y));
    std::vector<float> sum(image.width);
    for (int y = 0; y < image.height; ++y) {
        // Starting at 0.5 makes the later cut to whole numbers round to the nearest: 99.7 becomes
        // 100.2 and then 100.
        std::ranges::fill(sum, 0.5f);
        blurLine(line(soft, y), width, sum.data());
        std::ranges::transform(sum, &image.opacity[static_cast<size_t>(y) * image.width],
                               [](float value) { return static_cast<uint8_t>(std::min(value, 255.f)); });
    }
}

} // namespace

// Owns everything that one font file needs. The destructor's body runs before the members are
// destroyed, so the face is released while the library is still open.
struct FontFace::Handles {
    std::shared_ptr<Library> library = openFreeTypeLibrary();
    FT_Face face = nullptr;
    hb_font_t* font = nullptr;
    hb_buffer_t* buffer = nullptr;

    ~Handles()
    {
        // If opening failed halfway, font and buffer are still null, which HarfBuzz's destroy
        // functions accept.
        hb_buffer_destroy(buffer);
        hb_font_destroy(font);
        if (face)
            FT_Done_Face(face);
    }
};

std::unique_ptr<FontFace> FontFace::open(const std::filesystem::path& file)
{
    auto handles = std::make_unique<Handles>();
    if (FT_New_Face(handles->library->library, file.string().c_str(), 0, &handles->face) != 0)
        return nullptr;
    // The constructor divides by units_per_EM, so it must not be 0.
    if (!FT_IS_SCALABLE(handles->face) || handles->face->units_per_EM == 0)
        return nullptr;
    FT_Select_Charmap(handles->face, FT_ENCODING_UNICODE);
    hb_face_t* face = hb_ft_face_create_referenced(handles->face);
    handles->font = hb_font_create(face);
    // The HarfBuzz font holds its own reference to the face, so this one can be given up.
    hb_face_destroy(face);
    handles->buffer = hb_buffer_create();
    return std::unique_ptr<FontFace>(new FontFace(std::move(handles)));
}

FontFace::FontFace(std::unique_ptr<Handles> handles) : _freeTypeHandles(std::move(handles))
{
    const FT_Face face = _freeTypeHandles->face;
    _fontUnitSize = 1.f / face->units_per_EM;
    // HarfBuzz now answers in the font's own units, independent of the size that drawGlyph last
    // set. With 1000 units per em, an advance of 600 becomes 0.6.
    hb_font_set_scale(_freeTypeHandles->font, face->units_per_EM, face->units_per_EM);
    _isBold = face->style_flags & FT_STYLE_FLAG_BOLD;
    if (const auto* table = static_cast<const TT_OS2*>(FT_Get_Sfnt_Table(face, FT_SFNT_OS2))) {
        // Fonts that are bold already are not thickened again by drawGlyph.
        _isBold |= table->usWeightClass >= 600;
        // The cap height exists from version 2 of this table on. FreeType marks a missing table
        // with version 0xffff. In these cases the default of 0.7 stays.
        if (table->version >= 2 && table->version != 0xffff && table->sCapHeight > 0)
            _capHeight = std::min(table->sCapHeight * _fontUnitSize, 1.f);
    }
}

FontFace::~FontFace() = default;

uint32_t FontFace::glyphIndex(char32_t character) const
{
    return FT_Get_Char_Index(_freeTypeHandles->face, character);
}

float FontFace::advanceWidth(uint32_t glyph) const
{
    return hb_font_get_glyph_h_advance(_freeTypeHandles->font, glyph) * _fontUnitSize;
}

float FontFace::kerning(char32_t left, char32_t right) const
{
    // Each pair has one fixed slot, and a new pair overwrites the old one there. "AV" gives 65 *
    // 31 + 86 = 2101, which is slot 53. Unused slots hold the pair 0, 0 with a kerning of 0.
    KerningPair& pair = _kerningCache[(left * 31 + right) % _kerningCache.size()];
    if (pair.left != left || pair.right != right)
        pair = {left, right, findKerning(left, right)};
    return pair.kerning;
}

float FontFace::findKerning(char32_t left, char32_t right) const
{
    const uint32_t text[] = {left, right};
    hb_buffer_t* buffer = _freeTypeHandles->buffer;
    hb_buffer_clear_contents(buffer);
    hb_buffer_add_utf32(buffer, text, 2, 0, 2);
    hb_buffer_guess_segment_properties(buffer);
    // Ligatures are switched off because they would merge both characters into one glyph and leave
    // no distance to measure.
    const hb_feature_t features[] = {{HB_TAG('l', 'i', 'g', 'a'), 0, 0, HB_FEATURE_GLOBAL_END},
                                     {HB_TAG('c', 'l', 'i', 'g'), 0, 0, HB_FEATURE_GLOBAL_END}};
    hb_shape(_freeTypeHandles->font, buffer, features, 2);
    unsigned count = 0;
    const hb_glyph_info_t* infos = hb_buffer_get_glyph_infos(buffer, &count);
    const hb_glyph_position_t* places = hb_buffer_get_glyph_positions(buffer, &count);
    if (count != 2)
        return 0;
    // Fonts can store kerning in the first glyph's advance or in the second one's offset, so both
    // count. With 1000 units per em, a kerned advance of 560 instead of 600 gives -0.04.
    return (places[0].x_advance + places[1].x_offset) * _fontUnitSize - advanceWidth(infos[0].codepoint);
}

void FontFace::appendLetters(std::u32string_view text, uint32_t start, std::vector<Letter>& letters) const
{
    hb_buffer_t* buffer = _freeTypeHandles->buffer;
    hb_buffer_clear_contents(buffer);
    const int length = static_cast<int>(text.size());
    hb_buffer_add_utf32(buffer, reinterpret_cast<const uint32_t*>(text.data()), length, 0, length);
    hb_buffer_guess_segment_properties(buffer);
    hb_shape(_freeTypeHandles->font, buffer, nullptr, 0);
    // HarfBuzz returns right-to-left text in the order seen on the screen, from left to right.
    // Reversing it restores the reading order.
    if (HB_DIRECTION_IS_BACKWARD(hb_buffer_get_direction(buffer)))
        hb_buffer_reverse(buffer);
    unsigned count = 0;
    const hb_glyph_info_t* infos = hb_buffer_get_glyph_infos(buffer, &count);
    const hb_glyph_position_t* places = hb_buffer_get_glyph_positions(buffer, &count);
    // A cluster is the index of the character from which a glyph was made, and several glyphs can
    // share one. HarfBuzz's y axis points up, hence the minus sign.
    for (unsigned i = 0; i < count; ++i)
        letters.push_back({this, infos[i].codepoint, text[infos[i].cluster], start + infos[i].cluster,
                           places[i].x_advance * _fontUnitSize, places[i].x_offset * _fontUnitSize,
                           -places[i].y_offset * _fontUnitSize});
}

GlyphImage FontFace::drawGlyph(uint32_t glyph, const GlyphStyle& style, float shift) const
{
    const FT_Face face = _freeTypeHandles->face;
    // At 72 dots per inch a point is a pixel, so the style's size can be passed as it is.
    if (FT_Set_Char_Size(face, 0, toFixedPoint(style.size), 72, 72) != 0 ||
        FT_Load_Glyph(face, glyph, FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP) != 0 ||
        face->glyph->format != FT_GLYPH_FORMAT_OUTLINE)
        return {};
    FT_Outline& outline = face->glyph->outline;
    if (style.isBold && !_isBold) {
        const FT_Pos gain = toFixedPoint(style.size * BOLD_THICKNESS);
        FT_Outline_Embolden(&outline, gain);
        // Emboldening lets the outline grow to the right and upwards. Moving it back by half of
        // the gain spreads the growth evenly over both sides.
        FT_Outline_Translate(&outline, -gain / 2, -gain / 2);
    }
    if (style.isSlanted) {
        // Moves each point to the right by 0.2 of its height: a point 30 pixels above the baseline
        // moves by 6, one on the baseline stays.
        const FT_Matrix slant{0x10000, std::lround(ITALIC_SLANT * 0x10000), 0, 0x10000};
        FT_Outline_Transform(&outline, &slant);
    }
    FT_Outline_Translate(&outline, toFixedPoint(shift), 0);

    FT_Glyph taken = nullptr;
    // Glyphs without points, such as the space, give an empty image. The others are copied out of
    // the face, whose slot the next loaded glyph overwrites.
    if (outline.n_points == 0 || FT_Get_Glyph(face->glyph, &taken) != 0)
        return {};
    const OwnedGlyph letter(taken);
    FT_BBox box;
    FT_Glyph_Get_CBox(taken, FT_GLYPH_BBOX_PIXELS, &box);
    // Leaves room on all sides for the edge and the blur, which would otherwise be cut off. A
    // thickness of 1.5 and a blur of 2 give 4 pixels.
    const int margin = static_cast<int>(std::ceil(style.extraThickness + style.blur));
    GlyphImage image;
    image.left = static_cast<int>(box.xMin) - margin;
    image.top = static_cast<int>(-box.yMax) - margin;
    image.width = static_cast<int>(box.xMax - box.xMin) + 2 * margin;
    image.height = static_cast<int>(box.yMax - box.yMin) + 2 * margin;
    if (image.width > MAX_GLYPH_IMAGE_SIZE || image.height > MAX_GLYPH_IMAGE_SIZE)
        return {};
    image.opacity.resize(static_cast<size_t>(image.width) * image.height);
    drawInto(image, taken);
    if (style.extraThickness > 0) {
        const FT_Stroker stroker = _freeTypeHandles->library->stroker;
        FT_Stroker_Set(stroker, toFixedPoint(style.extraThickness), FT_STROKER_LINECAP_ROUND, FT_STROKER_LINEJOIN_ROUND,
                       0);
        FT_Glyph stroked = taken;
        // The stroke is a band along the contour, and the letter drawn before fills its inside.
        // Passing false keeps the original glyph, which letter still has to free. If stroking
        // fails, the letter stays without its edge.
        if (FT_Glyph_Stroke(&stroked, stroker, false) == 0) {
            const OwnedGlyph edge(stroked);
            drawInto(image, stroked);
        }
    }
    // Comes last, so that the letter and its edge are blurred as one shape.
    if (style.blur > 0)
        blurImage(image, style.blur);
    return image;
}
