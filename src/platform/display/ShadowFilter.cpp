/*
 * Draws the blurred shadow first, so that the object covers it, at an offset computed from angle
 * and distance.
 */
#include "display/ShadowFilter.h"

#include "display/Painter.h"

void ShadowFilter::draw(Painter& painter, DisplayObject& object, bool isChanged)
{
    const Point place{std::cos(_angle) * _distance, std::sin(_angle) * _distance};
    drawBlurred(painter, object, isChanged, {.offset = place, .alpha = _alpha, .color = _color});
    painter.drawContent(object);
}
