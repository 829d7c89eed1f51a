/*
 * Stores the root's size and colour, redraws after setting them, and takes touches that no child
 * takes.
 */
#include "display/Stage.h"

Stage::Stage(double width, double height) : _width(width), _height(height) {}

void Stage::setSize(double width, double height)
{
    // The negated form also refuses NaN.
    if (!(width >= 1 && height >= 1)) // a minimised window has no size
        return;
    _width = width;
    _height = height;
    redrawDescendants();
}

void Stage::setColor(Color color)
{
    _color = color;
    redraw();
}

DisplayObject* Stage::hitTest(Point local)
{
    DisplayObject* hit = Container::hitTest(local);
    return hit ? hit : this;
}
