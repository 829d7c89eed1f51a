/*
 * Draws a rectangle as a single quad without a texture, whose corners each have their own colour.
 */
#include "display/Quad.h"

#include "display/Painter.h"

Quad::Quad(double width, double height, Color color) : _width(width), _height(height)
{
    _colors.fill(color);
}

void Quad::setColor(Color color)
{
    setColors({color, color, color, color});
}

void Quad::setColors(const std::array<Color, 4>& colors)
{
    // Without this, setting the same colours again would cause a needless redraw.
    if (colors == _colors)
        return;
    _colors = colors;
    redraw();
}

void Quad::draw(Painter& painter)
{
    const float width = static_cast<float>(_width), height = static_cast<float>(_height);
    constexpr float NO_TEXTURE = Vertex::NO_TEXTURE;
    // Packed as opaque, because `Painter::drawQuads` multiplies the object's alpha into the
    // corners.
    const Vertex corners[] = {{0, 0, NO_TEXTURE, NO_TEXTURE, packColor(_colors[0], 1)},
                              {width, 0, NO_TEXTURE, NO_TEXTURE, packColor(_colors[1], 1)},
                              {0, height, NO_TEXTURE, NO_TEXTURE, packColor(_colors[2], 1)},
                              {width, height, NO_TEXTURE, NO_TEXTURE, packColor(_colors[3], 1)}};
    painter.drawQuads(nullptr, corners);
}
