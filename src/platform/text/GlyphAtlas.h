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
    static constexpr size_t MOST_PAGES = 4;

    /// If `canPostpone` is true, `picture` may postpone glyphs to a later frame. `frame` is the number of the current
    /// frame.
    void setPatient(bool canPostpone, unsigned frame);

    uint32_t look(const GlyphLook& style);
    int shifts(uint32_t style) const { return _looks[style].shifts; }
    const GlyphPicture& picture(const FontFace& face, uint32_t glyph, uint32_t style, int shift);

    size_t pageCount() const { return _pages.size(); }

private:
    struct Page;
    struct Look {
        GlyphLook look;
        int shifts;
    };
    struct Place {
        GlyphPicture picture;
        Page* page = nullptr;
    };
    struct Key {
        const FontFace* face;
        uint32_t glyph;
        uint32_t look;
        int shift;
        bool operator==(const Key&) const = default;
    };
    struct Hash {
        size_t operator()(const Key& key) const
        {
            return (reinterpret_cast<uintptr_t>(key.face) >> 4) * 31 + (key.look * 65537ull + key.glyph) * 4 +
                   static_cast<size_t>(key.shift);
        }
        size_t operator()(const GlyphLook& style) const;
    };

    std::vector<Look> _looks;
    std::unordered_map<GlyphLook, uint32_t, Hash> _lookNumbers;
    std::unordered_map<Key, Place, Hash> _places;
    std::array<std::pair<Key, Place*>, 2048> _recent{}; // a cache in front of `_entries`
    std::vector<std::shared_ptr<Page>> _pages;
    uint64_t _uses = 0;
    bool _isPatient = false;
    unsigned _frame = 0;
    size_t _drawn = 0; // the effort in this frame, in pixels

    Place* find(const Key& key);
    Place draw(const Key& key);
    Page& makeRoom(int width, int height, int& x, int& y);
    void dropOldestPage();
};
