/*
 * Draws glyphs when they are first asked for and packs them into a few shared textures. `picture`
 * looks in a small array of recent entries, then in the map of all entries, and only then has the
 * glyph drawn, which finds space on a page and copies the pixels there. Entries point to pages and
 * recent entries point to map entries, so removing a page must clean up both.
 */
#include "text/GlyphAtlas.h"

#include "display/Texture.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr int GLYPH_SPACING = 1; // pixels between glyphs, so that interpolation does not mix neighbours
// Leaves room for the spacing, so that the largest glyph still fits on an empty page: 1 + 1016 + 1
// is less than 1024. `reserveSpace` relies on this when it has just added a page.
constexpr int MAX_GLYPH_IMAGE_SIZE = GlyphAtlas::PAGE_SIZE - 8;
constexpr float SUBPIXEL_BLUR_LIMIT = 1;        // glyphs with at least this blur need no subpixel positions
constexpr size_t MAX_PIXELS_PER_FRAME = 16'000; // pixels that are drawn in one frame at most, if texts can wait
constexpr size_t MIN_PIXELS_PER_GLYPH = 500;    // even the smallest glyph counts as this many drawn pixels

Pixels toPixels(const uint8_t* opacity, int width, int height)
{
    const size_t count = static_cast<size_t>(width) * height;
    Pixels pixels{width, height, std::vector<uint8_t>(count * 4)};
    for (size_t i = 0; i < count; ++i) {
        // copies the opacity to all four bytes at once, so that the compiler can use vector instructions
        const uint32_t pixel = opacity[i] * 0x01010101u;
        std::memcpy(&pixels.rgba[i * 4], &pixel, sizeof pixel);
    }
    return pixels;
}

} // namespace

/// A texture with many glyphs. They are arranged in rows ("shelves"), each for glyphs of about the same height.
struct GlyphAtlas::Page {
    struct Shelf {
        int y, height, used;
    };
    using OpacityValues = std::vector<uint8_t>;
    /// The opacity of each pixel. Shared with the texture, which uploads it again when the graphics context was lost.
    std::shared_ptr<OpacityValues> opacity = std::make_shared<OpacityValues>(PAGE_SIZE * PAGE_SIZE);
    std::vector<Shelf> shelves;
    int used = GLYPH_SPACING;
    Ref<Texture> texture;
    uint64_t lastUse = 0;

    bool reserve(int width, int height, int& x, int& y)
    {
        Shelf* best = nullptr;
        for (Shelf& shelf : shelves)
            if (shelf.height >= height && shelf.used + width + GLYPH_SPACING <= PAGE_SIZE &&
                (!best || shelf.height < best->height))
                best = &shelf;
        const int rounded = (height + 3) / 4 * 4;
        const bool hasRoom = used + rounded + GLYPH_SPACING <= PAGE_SIZE;
        // A new shelf is opened rather than wasting a much taller one. For a height of 20 the
        // limit is 29, so a shelf of 28 is used, but one of 32 only if the page has no room for
        // another shelf.
        if (hasRoom && (!best || best->height > height * 5 / 4 + 4)) {
            shelves.push_back({used, rounded, GLYPH_SPACING});
            used += rounded + GLYPH_SPACING;
            best = &shelves.back();
        }
        if (!best)
            return false;
        x = best->used;
        y = best->y;
        best->used += width + GLYPH_SPACING;
        return true;
    }
};

size_t GlyphAtlas::Hash::operator()(const GlyphStyle& style) const
{
    const auto part = [](float value) { return static_cast<size_t>(value * 16); };
    return ((part(style.size) * 8191 + part(style.extraThickness)) * 8191 + part(style.blur)) * 4 + style.isBold * 2 +
           style.isSlanted;
}

void GlyphAtlas::setCanPostponeGlyphs(bool canPostpone, unsigned frame)
{
    _canPostponeGlyphs = canPostpone;
    if (std::exchange(_frame, frame) != frame)
        _pixelsDrawnInFrame = 0;
}

uint32_t GlyphAtlas::styleId(const GlyphStyle& style)
{
    // An id is the style's index in `_styles`, from which nothing is removed. Step counts above 0
    // must be powers of two, because `TextField` finds the remainder with a bit mask.
    const auto [place, isNew] = _styleIds.try_emplace(style, static_cast<uint32_t>(_styles.size()));
    if (isNew)
        _styles.push_back({style, style.blur >= SUBPIXEL_BLUR_LIMIT ? 0
                                  : style.size < 32                 ? 4
                                  : style.size < 64                 ? 2
                                                                    : 1});
    return place->second;
}

const GlyphPicture& GlyphAtlas::picture(const FontFace& face, uint32_t glyph, uint32_t style, int shift)
{
    static const GlyphPicture PENDING_PICTURE{.isPending = true};
    const Key key{&face, glyph, style, shift};
    auto& [recentKey, place] = _recentEntries[Hash()(key) % _recentEntries.size()];
    if (!place || !(recentKey == key)) {
        Entry* found = find(key); // may remove other entries
        if (!found)
            return PENDING_PICTURE;
        // Filled in only after `find`, because dropping a page there empties the whole array. The
        // pointer survives later insertions, since an unordered map does not move its values.
        recentKey = key;
        place = found;
    }
    if (place->page)
        place->page->lastUse = ++_useCount;
    return place->picture;
}

/// Returns null if the glyph has to wait for the next frame.
GlyphAtlas::Entry* GlyphAtlas::find(const Key& key)
{
    if (const auto found = _entries.find(key); found != _entries.end())
        return &found->second;
    // Checked before drawing, so the last glyph may exceed the limit, and the first one of a frame
    // is never refused. As each counts as at least 500 pixels, no more than 32 are drawn before
    // others have to wait.
    if (_canPostponeGlyphs && _pixelsDrawnInFrame >= MAX_PIXELS_PER_FRAME)
        return nullptr;
    Entry drawn = drawGlyph(key);
    return &_entries.emplace(key, std::move(drawn)).first->second;
}

GlyphAtlas::Entry GlyphAtlas::drawGlyph(const Key& key)
{
    const Style& style = _styles[key.styleId];
    // A style may have 0 steps, and 0 / 0 would not be a number. Step 3 of 4 gives a shift of
    // 0.75.
    const float shift = key.subpixelStep == 0 ? 0 : static_cast<float>(key.subpixelStep) / style.subpixelSteps;
    const GlyphImage image = key.face->drawGlyph(key.glyph, style.glyphStyle, shift);
    _pixelsDrawnInFrame += image.opacity.size() + MIN_PIXELS_PER_GLYPH;
    // The empty entry is stored, too, so that such a glyph is not drawn again for each use.
    // `TextField` skips pictures without a texture.
    if (image.opacity.empty() || std::max(image.width, image.height) > MAX_GLYPH_IMAGE_SIZE)
        return {};
    int x = 0, y = 0;
    Page& page = reserveSpace(image.width, image.height, x, y);
    for (int row = 0; row < image.height; ++row)
        std::copy_n(&image.opacity[static_cast<size_t>(row) * image.width], image.width,
                    &(*page.opacity)[static_cast<size_t>(y + row) * PAGE_SIZE + x]);
    page.texture->update(x, y, toPixels(image.opacity.data(), image.width, image.height));

    constexpr float TEXTURE_UNITS_PER_PIXEL = 1.f / PAGE_SIZE;
    return {{page.texture, static_cast<float>(image.left), static_cast<float>(image.top),
             static_cast<float>(image.width), static_cast<float>(image.height), x * TEXTURE_UNITS_PER_PIXEL,
             y * TEXTURE_UNITS_PER_PIXEL, (x + image.width) * TEXTURE_UNITS_PER_PIXEL,
             (y + image.height) * TEXTURE_UNITS_PER_PIXEL},
            &page};
}

GlyphAtlas::Page& GlyphAtlas::reserveSpace(int width, int height, int& x, int& y)
{
    for (const auto& page : _pages)
        if (page->reserve(width, height, x, y))
            return *page;
    if (_pages.size() == MAX_PAGES)
        dropOldestPage();
    const auto page = std::make_shared<Page>();
    // Shares ownership of the pixels, because a text may keep the texture longer than the atlas
    // keeps the page.
    const auto reload = [opacity = page->opacity] { return toPixels(opacity->data(), PAGE_SIZE, PAGE_SIZE); };
    page->texture = Texture::empty(PAGE_SIZE, PAGE_SIZE, {.reloadPixels = reload});
    _pages.push_back(page);
    page->reserve(width, height, x, y);
    return *page;
}

void GlyphAtlas::dropOldestPage()
{
    const auto oldest = std::min_element(_pages.begin(), _pages.end(),
                                         [](const auto& a, const auto& b) { return a->lastUse < b->lastUse; });
    // Entries are removed before their page, as they hold plain pointers to it. The recent ones
    // point to these entries, so they are cleared as well.
    std::erase_if(_entries, [&](const auto& place) { return place.second.page == oldest->get(); });
    _recentEntries.fill({});
    _pages.erase(oldest);
}
