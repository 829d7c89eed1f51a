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
    double scale = 1;        // pixels per stage unit
    bool isSmooth = true;    // whether pixels are interpolated when the texture is scaled
    bool hasMipmaps = false; // also stores smaller copies; for pictures that are drawn much smaller than they are
    /// Returns the same pixels again when the graphics context was lost. If it is missing, the texture keeps a copy of
    /// its pixels in memory.
    std::function<Pixels()> reloadPixels;
};

/// A picture on the graphics card: a whole `TexturePage` or a region of one. All regions share their page, which is
/// released with the last of them.
///
/// The size is in stage units. A texture of scale 2 has two pixels per unit, for screens with a high resolution.
/// Transparent margins may be cut off before a picture is stored: then `area()` is the position of the stored part in
/// the full size.
class Texture : public RefCounted {
public:
    /// A part of a page, in pixels, and its position in the original picture, whose transparent margins may have been
    /// cut off.
    struct Region {
        int x = 0, y = 0, width = 0, height = 0;
        int left = 0, top = 0, fullWidth = 0, fullHeight = 0; // the full size is 0 if nothing was cut off
        std::optional<Rect> grid;                             // the area that `NineSlice` stretches
    };

    /// If `pixels` only has a size and no data, `options.reloadPixels` provides the data when the texture is first
    /// drawn.
    static Ref<Texture> fromPixels(const Pixels& pixels, TextureOptions options = {});
    /// Creates a transparent texture. The size is in pixels.
    static Ref<Texture> empty(int pixelWidth, int pixelHeight, TextureOptions options = {});
    static Ref<Texture> ofColor(double width, double height, Color color, double alpha = 1);
    /// Creates a texture for a part of this one's page. The region's position is relative to the page.
    Ref<Texture> region(const Region& region) const;
    ~Texture() override;

    double width() const { return _width; }
    double height() const { return _height; }
    double scale() const { return _scale; }
    /// The position of the stored pixels within the full size, in stage units.
    const Rect& storedArea() const { return _storedArea; }
    /// The position of the stored pixels in the page as texture coordinates, from 0 to 1.
    const Rect& areaInPage() const { return _areaInPage; }
    /// For pictures that `NineSlice` stretches: the area in the middle that is stretched in both directions, in stage
    /// units.
    const std::optional<Rect>& grid() const { return _nineSliceGrid; }

    bool isSmooth() const { return _isSmooth; }

    /// Returns true for a large texture without transparent pixels, which is drawn without blending to save time.
    bool isLargeAndOpaque() const;

    int pagePixelWidth() const;
    int pagePixelHeight() const;
    /// Replaces a part of the page. Pixels outside of the page are ignored.
    void update(int x, int y, const Pixels& pixels);

    /// Releases the page's memory immediately. Objects that still use a region of the page become invisible.
    void dispose();
    bool isDisposed() const;

    /// Blurs the stored pixels permanently. `softness` is the radius in pixels; a `strength` above 1 makes the result
    /// more opaque.
    void blur(double softness, double strength = 1);

protected:
    Texture(Ref<TexturePage> page, const TextureOptions& options);

    Ref<TexturePage> _page;

private:
    friend class Painter;

    double _width = 0, _height = 0, _scale = 1;
    Rect _storedArea, _areaInPage;
    std::array<uint32_t, 4> _packedCoordinates{}; // the corners of `_areaInPage` in the format of `GpuVertex`
    std::optional<Rect> _nineSliceGrid;
    bool _isSmooth = true;

    void setAreaInPage(const Rect& area);
};
