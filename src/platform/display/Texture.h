#pragma once

#include "base/Ref.h"
#include "codec/Pixels.h"
#include "display/Geometry.h"

#include <array>
#include <functional>
#include <optional>
#include <vector>

class TexturePage;

struct TextureOptions {
    double scale = 1;        // pixels for each stage unit
    bool isSmooth = true;    // false shows each pixel as a hard square
    bool hasMipmaps = false; // for what is often shown much smaller than it is
    /// Gives the same pixels again after the graphics card has lost them. Without it a copy stays in memory.
    std::function<Pixels()> again;
};

/// A picture that the graphics card can draw: a whole page, or a region of one. All regions hold their page; its memory
/// goes with the last of them.
///
/// Its size is in stage units. A texture of scale 2 has two pixels for each unit, and so stays sharp on a fine screen.
/// Transparent margins are not stored: the picture that is left lies at `area()` within the full size.
class Texture : public Counted {
public:
    /// A part of a page, in its pixels, and where it lies in the full picture, of which margins may have been cut.
    struct Region {
        int x = 0, y = 0, width = 0, height = 0;
        int left = 0, top = 0, fullWidth = 0, fullHeight = 0; // full size 0: nothing was cut
        std::optional<Rect> grid;                             // see `grid()`
    };

    /// Pixels of which only the size is known are fetched by `options.again` when they are first drawn.
    static Ref<Texture> fromPixels(const Pixels& pixels, TextureOptions options = {});
    /// Transparent; sizes in pixels.
    static Ref<Texture> empty(int pixelWidth, int pixelHeight, TextureOptions options = {});
    static Ref<Texture> ofColor(double width, double height, Color color, double alpha = 1);
    /// A region's pixels count from the corner of the page.
    Ref<Texture> region(const Region& region) const;
    ~Texture() override;

    double width() const { return _width; }
    double height() const { return _height; }
    double scale() const { return _scale; }
    /// Where the stored picture lies, in stage units.
    const Rect& area() const { return _area; }
    /// The same region in the page, from 0 to 1: what vertices name.
    const Rect& pageArea() const { return _pageArea; }
    /// The middle field, in stage units, when the picture is made to be stretched: its corners keep their size.
    const std::optional<Rect>& grid() const { return _grid; }

    bool isSmooth() const { return _isSmooth; }

    /// Whether it is large and lets nothing through, as a background does.
    bool isBackground() const;

    int pagePixelWidth() const;
    int pagePixelHeight() const;
    /// Writes over a part of the page; what lies outside of it is left out.
    void update(int x, int y, const Pixels& pixels);

    /// Gives the page's memory back at once; whatever shows a part of it shows nothing from then on.
    void dispose();
    bool isDisposed() const;

    /// Softens what it shows for good; in pixels.
    void soften(double softness, double strength = 1);

protected:
    Texture(Ref<TexturePage> page, const TextureOptions& options);

    Ref<TexturePage> _page;

private:
    friend class Painter;

    double _width = 0, _height = 0, _scale = 1;
    Rect _area, _pageArea;
    std::array<uint32_t, 4> _corners{}; // of the page area, as the graphics card gets them
    std::optional<Rect> _grid;
    bool _isSmooth = true;

    void setPageArea(const Rect& area);
};
