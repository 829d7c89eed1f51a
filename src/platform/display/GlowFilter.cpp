/*
 * Draws the blurred shape in the glow's colour first, then the object's content on top of it.
 */
#include "display/GlowFilter.h"

#include "display/Painter.h"

void GlowFilter::draw(Painter& painter, DisplayObject& object, bool isChanged)
{
    drawBlurred(painter, object, isChanged, {.alpha = _alpha, .strength = _strength, .color = _color});
    painter.drawContent(object);
}
