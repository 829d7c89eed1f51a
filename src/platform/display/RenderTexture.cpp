/*
 * Passes drawing, erasing and clearing on to an own `Painter`, which writes to the page of this
 * texture at once. Without a graphics context, or once the texture is disposed, these calls do
 * nothing.
 */
#include "display/RenderTexture.h"

#include "display/Painter.h"
#include "display/TexturePage.h"

namespace {

int toPixels(double units, double scale)
{
    // Rounds up so that a partly covered pixel has space: 10.2 units at a scale of 2 give 21
    // pixels.
    return static_cast<int>(std::ceil(std::clamp(units * scale, 0.0, 16384.0)));
}

} // namespace

RenderTexture::RenderTexture(double width, double height, double scale)
    : Texture(make<TexturePage>(toPixels(width, scale), toPixels(height, scale), false, nullptr), {.scale = scale}),
      _painter(std::make_unique<Painter>())
{
    clear();
}

RenderTexture::~RenderTexture() = default;

void RenderTexture::draw(DisplayObject& object, const Matrix& matrix)
{
    // The object is marked as not in the last frame, so a stage that shows it, too, can't copy its
    // old quads.
    draw(matrix, false, [&](Painter& painter) { painter.drawChild(object); });
}

void RenderTexture::draw(const Texture& texture, const Matrix& matrix)
{
    draw(matrix, false, [&](Painter& painter) { painter.drawTexture(texture); });
}

void RenderTexture::erase(DisplayObject& object, const Matrix& matrix)
{
    draw(matrix, true, [&](Painter& painter) { painter.drawChild(object); });
}

void RenderTexture::draw(const Matrix& matrix, bool isErasing, const std::function<void(Painter&)>& draw)
{
    // The scale is applied last and converts units to pixels. The empty background keeps the
    // present content.
    if (!isDisposed() && Gpu::exists())
        _painter->drawOnTexture(*_page->gpuTexture(), Matrix{scale(), 0, 0, scale()} * matrix,
                                isErasing ? DrawState::Blend::ERASE : DrawState::Blend::OVER, {}, draw);
}

void RenderTexture::clear(Color color, double alpha)
{
    if (!isDisposed() && Gpu::exists())
        _painter->drawOnTexture(*_page->gpuTexture(), {}, DrawState::Blend::OVER, packColor(color, alpha),
                                [](Painter&) {});
}
