#pragma once

#include "display/SoftFilter.h"

/// Blurs an object.
class BlurFilter : public SoftFilter {
public:
    explicit BlurFilter(double blur = 4, double resolution = 1) : SoftFilter(blur, resolution) {}

protected:
    void draw(Painter& painter, DisplayObject& object, bool isChanged) override
    {
        drawSoft(painter, object, isChanged, {});
    }
};
