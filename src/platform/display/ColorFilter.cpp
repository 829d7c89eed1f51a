/*
 * Merges saturation, tint, contrast and brightness into a single matrix and draws the object's
 * content with it. The setters only store values and ask for a redraw; the matrix is computed anew
 * at each draw, and the painter's previous matrix is put back afterwards.
 */
#include "display/ColorFilter.h"

#include "display/Painter.h"

namespace {

constexpr double BRIGHTNESS_WEIGHTS[] = {0.299, 0.587, 0.114}; // the perceived brightness of red, green and blue

} // namespace

void ColorFilter::setAndRedraw(double& property, double value)
{
    if (value == property || !std::isfinite(value))
        return;
    property = value;
    redraw();
}

void ColorFilter::setTint(Color color, double amount)
{
    _tint = color;
    // An amount that is not finite counts as no tint, but the colour is stored anyway.
    _tintAmount = std::isfinite(amount) ? amount : 0;
    redraw();
}

void ColorFilter::reset()
{
    _saturation = _brightness = _contrast = _tintAmount = 0;
    redraw();
}

/// Combines all properties into one colour matrix, applied in this order: saturation, tint, contrast, brightness.
DrawState::ColorMatrix ColorFilter::colorMatrix() const
{
    DrawState::ColorMatrix rows;
    const double color = 1 + _saturation, strength = 1 + _contrast;
    for (int to = 0; to < 3; ++to) {
        const double tint = (_tint >> (16 - 8 * to) & 255) / 255.0;
        for (int from = 0; from < 3; ++from) {
            // At saturation -1, `color` is 0 and the three rows hold the same weights, which gives
            // grey. At 0 this is the identity matrix.
            const double saturated = (1 - color) * BRIGHTNESS_WEIGHTS[from] + (to == from ? color : 0);
            const double tinted = saturated * (1 - _tintAmount) + BRIGHTNESS_WEIGHTS[from] * tint * _tintAmount;
            rows[static_cast<size_t>(to * 4 + from)] = static_cast<float>(tinted * strength);
        }
        // Keeps middle grey fixed while the contrast changes: contrast 1 gives strength 2 and
        // offset -0.5, so 0.5 becomes 2 * 0.5 - 0.5 = 0.5. Brightness is added after that.
        rows[static_cast<size_t>(to * 4 + 3)] = static_cast<float>((1 - strength) / 2 + _brightness);
    }
    return rows;
}

void ColorFilter::draw(Painter& painter, DisplayObject& object, bool)
{
    const DrawState::ColorMatrix before = painter.colorMatrix();
    painter.beginColorMatrix(colorMatrix());
    painter.drawContent(object);
    painter.endColorMatrix(before);
}
