#pragma once

#include "display/DisplayObject.h"

#include <array>

/// A rectangle of one colour, or with a colour at each corner. At alpha 0 it is unseen and still takes touches.
class Quad : public DisplayObject {
public:
    explicit Quad(double width, double height, Color color = 0xffffff);

    Color color() const { return _colors[0]; }
    void setColor(Color color);
    /// Top left, top right, bottom left, bottom right.
    void setColors(const std::array<Color, 4>& colors);

    Rect measure(const Matrix& space) const override { return space.around({0, 0, _width, _height}); }

protected:
    void draw(Painter& painter) override;

private:
    double _width;
    double _height;
    std::array<Color, 4> _colors;
};
