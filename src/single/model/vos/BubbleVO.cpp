#include "model/vos/BubbleVO.h"

#include "display/DisplayObject.h"

BubbleVO BubbleVO::around(const DisplayObject& object, const Rect& margin, double rectRadius)
{
    const Rect seen = object.bounds(object.root());
    return {.place = {seen.x + margin.x, seen.y + margin.y, seen.width + margin.width, seen.height + margin.height},
            .rectRadius = rectRadius};
}

bool BubbleVO::contains(Point point) const
{
    if (type != Type::ELLIPSE)
        return place.contains(point);
    if (place.isEmpty())
        return false;
    const Point way = point - place.center();
    return std::hypot(way.x / place.width, way.y / place.height) <= 0.5;
}
