/*
 * Finds out whether a point hits an opaque pixel by keeping one bit for each pixel of a picture.
 * The bits are filled at once from decoded pixels or, for a shape made from a file, by the first
 * `isOpaque`.
 */
#include "touch/HitArea.h"

#include "codec/Picture.h"

#include <utility>

HitArea::Shape::Shape(const Pixels& picture) : Shape(picture.width, picture.height, {})
{
    read(picture);
}

HitArea::Shape::Shape(int width, int height, std::string file)
    : _width(width), _height(height), _fileBytes(std::move(file))
{
}

std::shared_ptr<const HitArea::Shape> HitArea::Shape::fromFile(std::string file)
{
    const auto size = Picture::readSizeOnly(file);
    if (!size)
        return nullptr;
    return std::shared_ptr<const Shape>(new Shape(size->width, size->height, std::move(file)));
}

void HitArea::Shape::read(const Pixels& picture) const
{
    constexpr uint8_t MIN_OPAQUE_ALPHA = 128;
    _opaquePixels.reserve(picture.rgba.size() / 4);
    for (size_t alpha = 3; alpha < picture.rgba.size(); alpha += 4)
        _opaquePixels.push_back(picture.rgba[alpha] >= MIN_OPAQUE_ALPHA);
}

/// If the picture turns out to be damaged, nothing is opaque.
bool HitArea::Shape::isOpaque(int x, int y) const
{
    // Emptying the bytes here means that decoding is tried only once, even if it fails; then
    // `_opaquePixels` stays empty and the index check below rejects every point.
    if (!_fileBytes.empty())
        if (const auto picture = Picture::read(std::exchange(_fileBytes, {})))
            read(*picture);
    const size_t index = static_cast<size_t>(y) * static_cast<size_t>(_width) + static_cast<size_t>(x);
    return index < _opaquePixels.size() && _opaquePixels[index];
}

DisplayObject* HitArea::hitTest(Point local)
{
    // Must come before the lookup: an x equal to the width would hit the next row's first pixel,
    // and the cast would turn -0.5 into 0.
    const bool isInside = local.x >= 0 && local.y >= 0 && local.x < _shape->width() && local.y < _shape->height();
    if (!isInside || !isVisible() || !isTouchable())
        return nullptr;
    return _shape->isOpaque(static_cast<int>(local.x), static_cast<int>(local.y)) ? this : nullptr;
}
