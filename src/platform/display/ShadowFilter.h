#pragma once

#include "display/BlurBasedFilter.h"

class ShadowFilter : public BlurBasedFilter {
public:
    /// `angle` is the direction of the shadow in radians, clockwise from the right; the default is down and to the
    /// right.
    explicit ShadowFilter(double distance = 4, double angle = 0.785, Color color = 0x000000, double alpha = 0.5,
                          double blur = 4, double resolution = 0.5)
        : BlurBasedFilter(blur, resolution), _distance(distance), _angle(angle), _color(color), _alpha(alpha)
    {
    }

    double distance() const { return _distance; }
    double angle() const { return _angle; }
    Color color() const { return _color; }
    void setColor(Color color) { _color = color, redraw(); }
    double alpha() const { return _alpha; }
    void setAlpha(double alpha) { setAndRedraw(_alpha, alpha); }

protected:
    void draw(Painter& painter, DisplayObject& object, bool isChanged) override;

private:
    double _distance;
    double _angle;
    Color _color;
    double _alpha;
};
