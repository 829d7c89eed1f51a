/*
 * Makes pictures as views of a shared page: `region` shows a part of an existing page, the other
 * factories make a new one. Sizes in pixels are divided by the scale to get stage units, while the
 * area in the page is kept as fractions from 0 to 1. The pixels belong to the page, so `update`,
 * `blur` and `dispose` affect every texture that shares it.
 */
#include "display/Texture.h"

#include "display/TexturePage.h"
#include "gpu/Vertex.h"

Texture::Texture(Ref<TexturePage> page, const TextureOptions& options)
    : _page(std::move(page)), _scale(options.scale > 0 ? options.scale : 1), _isSmooth(options.isSmooth)
{
    _width = _page->width() / _scale;
    _height = _page->height() / _scale;
    _storedArea = {0, 0, _width, _height};
    setAreaInPage({0, 0, 1, 1});
}

// The only place that sets the area, so that the packed corners always match it. Their order is
// top left, top right, bottom left, bottom right.
void Texture::setAreaInPage(const Rect& area)
{
    _areaInPage = area;
    _packedCoordinates = {GpuVertex::packCoordinates(area.x, area.y), GpuVertex::packCoordinates(area.right(), area.y),
                          GpuVertex::packCoordinates(area.x, area.bottom()),
                          GpuVertex::packCoordinates(area.right(), area.bottom())};
}

Texture::~Texture() = default;

Ref<Texture> Texture::fromPixels(const Pixels& pixels, TextureOptions options)
{
    const auto page = make<TexturePage>(pixels.width, pixels.height, options.hasMipmaps, options.reloadPixels);
    page->write(0, 0, pixels);
    return Ref<Texture>::adopt(::new Texture(page, options));
}

Ref<Texture> Texture::empty(int pixelWidth, int pixelHeight, TextureOptions options)
{
    const auto page = make<TexturePage>(pixelWidth, pixelHeight, options.hasMipmaps, options.reloadPixels);
    page->gpuTexture()->clear();
    return Ref<Texture>::adopt(::new Texture(page, options));
}

Ref<Texture> Texture::ofColor(double width, double height, Color color, double alpha)
{
    const uint32_t packed = packColor(color, alpha);
    const Pixels pixel{1, 1, {uint8_t(packed), uint8_t(packed >> 8), uint8_t(packed >> 16), uint8_t(packed >> 24)}};
    const Ref<Texture> made = fromPixels(pixel);
    // The single pixel is stretched: the requested size replaces the 1 x 1 units that the page
    // would give.
    made->_width = width;
    made->_height = height;
    made->_storedArea = {0, 0, width, height};
    return made;
}

Ref<Texture> Texture::region(const Region& region) const
{
    const Ref<Texture> made = Ref<Texture>::adopt(::new Texture(_page, {.scale = _scale, .isSmooth = _isSmooth}));
    // At least 1, to avoid dividing by zero for a page without pixels.
    const double pageWidth = std::max(_page->width(), 1), pageHeight = std::max(_page->height(), 1);
    made->setAreaInPage(
        intersect({region.x / pageWidth, region.y / pageHeight, region.width / pageWidth, region.height / pageHeight},
                  {0, 0, 1, 1}));
    // Uses the clipped size, so the picture isn't stretched if the region reaches beyond the page.
    // At scale 2, left 3, width 180 and fullWidth 186 give a stored area at 1.5 that is 90 wide,
    // in a full width of 93.
    made->_storedArea = {region.left / _scale, region.top / _scale, made->_areaInPage.width * pageWidth / _scale,
                         made->_areaInPage.height * pageHeight / _scale};
    made->_width = (region.fullWidth > 0 ? region.fullWidth : region.width) / _scale;
    made->_height = (region.fullHeight > 0 ? region.fullHeight : region.height) / _scale;
    made->_nineSliceGrid = region.grid;
    return made;
}

bool Texture::isLargeAndOpaque() const
{
    constexpr int MIN_PIXELS_OF_LARGE_TEXTURE = 512 * 512;
    return _page->isOpaque() && _page->width() * _page->height() >= MIN_PIXELS_OF_LARGE_TEXTURE;
}

int Texture::pagePixelWidth() const
{
    return _page->width();
}
int Texture::pagePixelHeight() const
{
    return _page->height();
}

void Texture::update(int x, int y, const Pixels& pixels)
{
    _page->write(x, y, pixels);
}

void Texture::blur(double softness, double strength)
{
    if (isDisposed() || !Gpu::exists())
        return;
    // Blurs horizontally into a temporary texture, then vertically back into the page. The
    // strength is passed only once, or it would act twice.
    GpuTexture across(_page->width(), _page->height());
    Gpu::current().blur(*_page->gpuTexture(), across, softness, 0);
    Gpu::current().blur(across, *_page->gpuTexture(), 0, softness, strength);
}

void Texture::dispose()
{
    _page->dispose();
}
bool Texture::isDisposed() const
{
    return _page->isDisposed();
}
