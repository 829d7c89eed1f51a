#pragma once

#include "text/Font.h"

#include <array>
#include <memory>
#include <unordered_map>

/// Draws each glyph once per style into textures ("pages") that all texts share. When all pages are full, the least
/// recently used one is replaced. Texts that are still on the screen keep its texture until they are drawn again.
///
/// A new panel may need a hundred new glyphs. To avoid a delay, only some of them are drawn in each frame.
class GlyphAtlas {
public:
    static constexpr int PAGE_SIZE = 1024;
    static constexpr size_t MAX_PAGES = 4;

    /// If `canPostpone` is true, `picture` may postpone glyphs to a later frame. `frame` is the number of the current
    /// frame.
    void setCanPostponeGlyphs(bool canPostpone, unsigned frame);

    uint32_t styleId(const GlyphStyle& style);
    int subpixelSteps(uint32_t style) const { return _styles[style].subpixelSteps; }
    const GlyphPicture& picture(const FontFace& face, uint32_t glyph, uint32_t style, int shift);

    size_t pageCount() const { return _pages.size(); }

private:
    struct Page;
    struct Style {
        GlyphStyle glyphStyle;
        int subpixelSteps;
    };
    struct Entry {
        GlyphPicture picture;
        Page* page = nullptr;
    };
    struct Key {
        const FontFace* face;
        uint32_t glyph;
        uint32_t styleId;
        int subpixelStep;
        bool operator==(const Key&) const = default;
    };
    struct Hash {
        size_t operator()(const Key& key) const
        {
            return (reinterpret_cast<uintptr_t>(key.face) >> 4) * 31 + (key.styleId * 65537ull + key.glyph) * 4 +
                   static_cast<size_t>(key.subpixelStep);
        }
        size_t operator()(const GlyphStyle& style) const;
    };

    std::vector<Style> _styles;
    std::unordered_map<GlyphStyle, uint32_t, Hash> _styleIds;
    std::unordered_map<Key, Entry, Hash> _entries;
    /// Entries that were used lately, which are found faster here than in `_entries`.
    std::array<std::pair<Key, Entry*>, 2048> _recentEntries{};
    std::vector<std::shared_ptr<Page>> _pages;
    uint64_t _useCount = 0;
    bool _canPostponeGlyphs = false;
    unsigned _frame = 0;
    size_t _pixelsDrawnInFrame = 0; // limited, so that new glyphs don't delay a frame

    Entry* find(const Key& key);
    Entry drawGlyph(const Key& key);
    Page& reserveSpace(int width, int height, int& x, int& y);
    void dropOldestPage();
};
