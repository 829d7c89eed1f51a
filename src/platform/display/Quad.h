#pragma once

#include "display/DisplayObject.h"

#include <array>

/// A rectangle of one colour, or with a colour gradient between its corners. With an alpha of 0 it is invisible but
/// still touchable, for example to block touches.
class Quad : public DisplayObject {
public:
    explicit Quad(double width, double height, Color color = 0xffffff);

    Color color() const { return _colors[0]; }
    void setColor(Color color);
    /// The colours of the corners: top left, top right, bottom left, bottom right.
    void setColors(const std::array<Color, 4>& colors);

    Rect transformedBounds(const Matrix& space) const override { return space.boundsOf({0, 0, _width, _height}); }

protected:
    void draw(Painter& painter) override;

private:
    double _width;
    double _height;
    std::array<Color, 4> _colors;
};
