#include "touch/HitArea.h"

HitArea::HitArea(const Pixels& shape) : _width(shape.width), _height(shape.height)
{
    constexpr uint8_t OPAQUE = 128;
    _isOpaque.reserve(shape.rgba.size() / 4);
    for (size_t alpha = 3; alpha < shape.rgba.size(); alpha += 4)
        _isOpaque.push_back(shape.rgba[alpha] >= OPAQUE);
}

DisplayObject* HitArea::hitTest(Point local)
{
    const bool isInside = local.x >= 0 && local.y >= 0 && local.x < _width && local.y < _height;
    if (!isInside || !isVisible() || !isTouchable())
        return nullptr;
    return _isOpaque[static_cast<size_t>(local.y) * static_cast<size_t>(_width) + static_cast<size_t>(local.x)]
               ? this
               : nullptr;
}
