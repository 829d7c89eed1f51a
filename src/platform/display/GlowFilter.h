#pragma once

#include "display/BlurBasedFilter.h"

/// Adds a blurred outline of one colour around an object.
class GlowFilter : public BlurBasedFilter {
public:
    explicit GlowFilter(Color color = 0xffff00, double alpha = 1, double blur = 6, double strength = 2,
                        double resolution = 0.5)
        : BlurBasedFilter(blur, resolution), _color(color), _alpha(alpha), _strength(strength)
    {
    }

    Color color() const { return _color; }
    void setColor(Color color) { _color = color, redraw(); }
    double alpha() const { return _alpha; }
    void setAlpha(double alpha) { setAndRedraw(_alpha, alpha); }
    /// Values above 1 make the glow wider and more opaque.
    double strength() const { return _strength; }
    void setStrength(double strength) { setAndRedraw(_strength, strength); }

protected:
    void draw(Painter& painter, DisplayObject& object, bool isChanged) override;

private:
    Color _color;
    double _alpha;
    double _strength;
};
