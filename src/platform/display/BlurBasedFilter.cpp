/*
 * Draws an object as a blurred texture and keeps one such picture per object. Each draw compares
 * the kept picture with the current scale, blur, strength and GPU context, renders it again if
 * something differs too much, and then places it with the wanted offset, alpha and colour. Offset,
 * alpha and colour are applied while drawing the quad, so changing them needs no new blur.
 */
#include "display/BlurBasedFilter.h"

#include "display/DisplayObject.h"
#include "display/Painter.h"
#include "display/Texture.h"
#include "gpu/Gpu.h"

BlurBasedFilter::~BlurBasedFilter() = default;

void BlurBasedFilter::setAndRedraw(double& property, double value)
{
    // NaN is unequal to itself and would pass the first test, so it needs the second one.
    if (value == property || !std::isfinite(value))
        return;
    property = value;
    redraw();
}

void BlurBasedFilter::onRemovedFrom(DisplayObject& object)
{
    // The map is keyed by address. Without this, a later object at the same address could find the
    // picture of this one.
    _blurredPictures.erase(&object);
}

void BlurBasedFilter::drawBlurred(Painter& painter, DisplayObject& object, bool isChanged, const Appearance& look)
{
    // A new entry has scale 0, which fails the sharpness test and so leads to the first rendering.
    // Later insertions do not move the entry, as `unordered_map` keeps references valid.
    BlurredPicture& picture = _blurredPictures[&object];
    const double scale = painter.pixelScale() * _resolution;
    // The picture is kept while the object is scaled a little.
    const bool isSharpEnough = scale < picture.scale * 1.3 && scale > picture.scale * 0.4;
    if (isChanged || !isSharpEnough || picture.blur != _blurWidth || picture.strength != look.strength ||
        picture.context != Gpu::current().contextNumber())
        updatePicture(picture, painter, object, look.strength, scale);
    if (!picture.texture)
        return;

    const Rect place{picture.area.x + look.offset.x, picture.area.y + look.offset.y, picture.texture->width(),
                     picture.texture->height()};
    const DrawState::ColorMatrix before = painter.colorMatrix();
    if (look.color) {
        const auto part = [&](int shift) { return static_cast<float>(*look.color >> shift & 255) / 255; };
        // The factors are 0 and only the constants count, so each pixel gets the same colour:
        // 0xff8000 gives 1, 0.502 and 0.
        painter.beginColorMatrix({0, 0, 0, part(16), 0, 0, 0, part(8), 0, 0, 0, part(0)});
    }
    painter.drawQuad(*picture.texture, place, {0, 0, 1, 1}, 0xffffff, look.alpha);
    if (look.color)
        painter.endColorMatrix(before);
}

void BlurBasedFilter::updatePicture(BlurredPicture& picture, Painter& painter, DisplayObject& object, double strength,
                                    double scale) const
{
    // Stored before the check for empty bounds, so that an empty object is not tried again at
    // every draw.
    picture = {nullptr, {}, scale, _blurWidth, strength, Gpu::current().contextNumber()};
    const Rect bounds = object.localBounds();
    if (bounds.isEmpty())
        return;
    constexpr double MAX_SOFTNESS_IN_PIXELS = 5; // for a wider blur the picture's resolution is reduced
    // The blur fades out beyond the bounds, and the margin makes room for it. With a blur of 8 and
    // a scale of 2, softness is 4 and the margin 12 + 1 = 13 units.
    const double softness = std::max(_blurWidth, 0.0) / 2, margin = softness * 3 + 2 / scale;
    picture.area = {bounds.x - margin, bounds.y - margin, bounds.width + 2 * margin, bounds.height + 2 * margin};
    // In the same example 4 * 2 = 8 pixels exceed the maximum, so the texture gets 5 / 4 = 1.25
    // pixels per unit.
    const double pixels = softness * scale > MAX_SOFTNESS_IN_PIXELS ? MAX_SOFTNESS_IN_PIXELS / softness : scale;
    picture.texture = painter.drawToTexture(picture.area, pixels, [&](Painter& inner) { inner.drawContent(object); });
    if (picture.texture && softness > 0)
        picture.texture->blur(softness * picture.texture->scale(), strength);
}
