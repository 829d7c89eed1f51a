/*
 * Owns one GPU texture and the means to fill it again: the reload function or, without one, a copy
 * of the written pixels. The GPU texture is created when it is first needed and again when the
 * context is renewed. `dispose` is final, because its special id keeps `id()` from loading and
 * `write` from writing.
 */
#include "display/TexturePage.h"

#include <algorithm>

namespace {

/// Returns the part of the picture that lies inside a page of this size. `x` and `y` are the picture's position in the
/// page and are changed to that of the returned part.
Pixels cropToPage(const Pixels& source, int& x, int& y, int width, int height)
{
    // A picture 10 wide at x = -4 in a page 8 wide gets left 4 and right 10: six columns remain,
    // and x becomes 0.
    const int left = std::max(0, -x), top = std::max(0, -y);
    const int right = std::min(source.width, width - x), bottom = std::min(source.height, height - y);
    x += left, y += top;
    if (right <= left || bottom <= top)
        return {};
    Pixels part{right - left, bottom - top, {}};
    part.rgba.reserve(static_cast<size_t>(part.width) * static_cast<size_t>(part.height) * 4);
    for (int row = top; row < bottom; ++row) {
        const auto from = source.rgba.begin() + (static_cast<ptrdiff_t>(row) * source.width + left) * 4;
        part.rgba.insert(part.rgba.end(), from, from + static_cast<ptrdiff_t>(part.width) * 4);
    }
    return part;
}

} // namespace

TexturePage::TexturePage(int width, int height, bool hasMipmaps, std::function<Pixels()> reload)
    : _width(std::max(width, 0)), _height(std::max(height, 0)), _hasMipmaps(hasMipmaps), _reload(std::move(reload))
{
    if (Gpu::exists())
        listen(Gpu::current(), GpuEvent::CONTEXT_RENEWED, &TexturePage::onContextRenewed);
}

void TexturePage::write(int x, int y, const Pixels& pixels)
{
    if (isDisposed() || !pixels.hasAllPixels())
        return;
    // Subtracting x from the page's size can't overflow once x is known not to be negative, while
    // x + width could.
    const bool isInside = x >= 0 && y >= 0 && pixels.width <= _width - x && pixels.height <= _height - y;
    const Pixels part = isInside || pixels.hasLuma() ? Pixels{} : cropToPage(pixels, x, y, _width, _height);
    const Pixels& written = isInside ? pixels : part;
    if (!written.hasAllPixels())
        return;
    if (!_gpuTexture && isInside && pixels.width == _width && pixels.height == _height)
        createGpuTexture(pixels.hasLuma()); // without loading the old pixels, since all are replaced
    // For a partial write, `gpuTexture()` first loads the old pixels if needed, so the area around
    // the new ones is kept.
    gpuTexture()->write(x, y, written);
    if (!_reload)
        keepPixels(x, y, written);
}

void TexturePage::keepPixels(int x, int y, const Pixels& pixels)
{
    if (pixels.width == _width && pixels.height == _height) {
        _pixels = pixels;
        return;
    }
    // The first partial write starts from a page of zeros, which is transparent.
    if (_pixels.rgba.empty())
        _pixels = {_width, _height,
                   std::vector<uint8_t>(static_cast<size_t>(_width) * static_cast<size_t>(_height) * 4)};
    for (int row = 0; row < pixels.height; ++row)
        std::copy_n(pixels.rgba.begin() + static_cast<ptrdiff_t>(row) * pixels.width * 4, pixels.width * 4,
                    _pixels.rgba.begin() + (static_cast<ptrdiff_t>(y + row) * _width + x) * 4);
}

void TexturePage::createGpuTexture(bool hasLight)
{
    using Kind = GpuTexture::Kind;
    const Kind kind = hasLight ? Kind::LUMA_CHROMA : _hasMipmaps ? Kind::WITH_MIPMAPS : Kind::PLAIN;
    _gpuTexture = std::make_unique<GpuTexture>(_width, _height, kind);
    _id = _gpuTexture->id();
}

void TexturePage::onContextRenewed()
{
    // A page that was not used yet stays unloaded until its first use.
    if (_gpuTexture)
        loadPixels();
}

void TexturePage::loadPixels()
{
    const Pixels pixels = _reload ? _reload() : _pixels;
    const bool isGood = pixels.hasAllPixels() && pixels.width <= _width && pixels.height <= _height;
    createGpuTexture(isGood && pixels.hasLuma());
    // The picture may be smaller than the page and is then put at the top left. Without usable
    // pixels the texture is cleared but still gets its id, so `id()` doesn't try to load again at
    // each call.
    if (isGood)
        _gpuTexture->write(0, 0, pixels);
    else
        _gpuTexture->clear();
}

void TexturePage::dispose()
{
    _gpuTexture.reset();
    _id = DISPOSED_ID;
    _pixels = {};
    _reload = nullptr;
}
