#include "touch/HitArea.h"

HitArea::Shape::Shape(const Pixels& picture) : width(picture.width), height(picture.height)
{
    constexpr uint8_t OPAQUE = 128;
    isOpaque.reserve(picture.rgba.size() / 4);
    for (size_t alpha = 3; alpha < picture.rgba.size(); alpha += 4)
        isOpaque.push_back(picture.rgba[alpha] >= OPAQUE);
}

DisplayObject* HitArea::hitTest(Point local)
{
    const bool isInside = local.x >= 0 && local.y >= 0 && local.x < _shape->width && local.y < _shape->height;
    if (!isInside || !isVisible() || !isTouchable())
        return nullptr;
    const size_t index =
        static_cast<size_t>(local.y) * static_cast<size_t>(_shape->width) + static_cast<size_t>(local.x);
    return _shape->isOpaque[index] ? this : nullptr;
}
