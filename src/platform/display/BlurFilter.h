#pragma once

#include "display/BlurBasedFilter.h"

/// Draws a blurred picture of an object instead of the object itself.
class BlurFilter : public BlurBasedFilter {
public:
    explicit BlurFilter(double blur = 4, double resolution = 1) : BlurBasedFilter(blur, resolution) {}

protected:
    void draw(Painter& painter, DisplayObject& object, bool isChanged) override
    {
        drawBlurred(painter, object, isChanged, {});
    }
};
