/*
 * Draws the plate of a tooltip and keeps its pointer on one of the plate's edges. `setWidth` and
 * `pointAt` both end in `updatePointer`, which works out the pointer's place anew from the
 * margins, the present width and the stored target, so they can be called in either order.
 */
#include "view/components/ToolTipPlate.h"

#include "managers/AssetsManager.h"
#include "utils/MathUtil.h"

#include <algorithm>

namespace {

constexpr Point POINTER_PIVOT{24, 14}; // the point of the pointer's texture that lies on the plate's edge
constexpr double MIN_POINTER_TO_CORNER_DISTANCE = 42;

} // namespace

ToolTipPlate::ToolTipPlate(const char* picture, const Edges& edges)
    : _edges(edges),
      _backgroundFrame(addChild(make<NineSlice>(AssetsManager::current().getTexture(picture)))),
      _pointer(addChild(make<Image>(AssetsManager::current().getTexture("poiToolTipPointer"))))
{
    _pointer->name = "pointer";
    _pointer->setPivot(POINTER_PIVOT.x, POINTER_PIVOT.y);
    updatePointer();
}

void ToolTipPlate::setWidth(double width)
{
    _backgroundFrame->setWidth(width);
    updatePointer();
}

void ToolTipPlate::pointAt(Point place)
{
    _pointerTarget = place;
    updatePointer();
}

void ToolTipPlate::updatePointer()
{
    const auto [left, top, margin, bottom] = _edges;
    const double right = _backgroundFrame->width() - margin, middle = (left + right) / 2;
    const Point place = _pointerTarget.value_or(Point{middle, bottom});
    const auto along = [](double at, double from, double to) {
        // Half the edge is the limit, since otherwise the lower bound of the clamp could exceed
        // the upper one. With the default edges, the side runs from 9 to 93, so the pointer always
        // stands at 51.
        const double corner = std::min(MIN_POINTER_TO_CORNER_DISTANCE, (to - from) / 2);
        return std::clamp(at, from + corner, to - corner);
    };
    // A target level with the plate gets the pointer on the nearer side, any other target on the
    // upper or lower edge.
    if (place.y > top && place.y < bottom) {
        const bool isRight = place.x > middle;
        _pointer->setPosition(isRight ? right : left, along(place.y, top, bottom));
        _pointer->setRotation(MathUtil::degreesToRadians(isRight ? -90 : 90));
    } else {
        const bool isBelow = place.y >= bottom;
        _pointer->setPosition(along(place.x, left, right), isBelow ? bottom : top);
        _pointer->setRotation(MathUtil::degreesToRadians(isBelow ? 0 : 180));
    }
}
