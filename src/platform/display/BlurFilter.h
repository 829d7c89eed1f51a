#pragma once

#include "display/BlurBasedFilter.h"

/// Blurs an object.
class BlurFilter : public BlurBasedFilter {
public:
    explicit BlurFilter(double blur = 4, double resolution = 1) : BlurBasedFilter(blur, resolution) {}

protected:
    void draw(Painter& painter, DisplayObject& object, bool isChanged) override
    {
        drawBlurred(painter, object, isChanged, {});
    }
};
