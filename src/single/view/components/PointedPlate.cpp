/*
 * Draws a plate whose pointer turns towards a place set by the caller, and moves the pointer again
 * whenever that place or the plate's width changes. Both setters store their value first and then
 * call placePointer(), which picks one of the four edges and works out position and rotation from
 * scratch, so their order does not matter.
 */
#include "view/components/PointedPlate.h"

#include "managers/AssetsManager.h"
#include "utils/MathUtil.h"

#include <algorithm>

namespace {

constexpr Point ROOT{24, 14};                                 // of the pointer, where it leaves the plate
constexpr double LEFT = 10, TOP = 9, RIGHT = 12, BOTTOM = 93; // the plate's edges in its picture
constexpr double CORNER = 42;                                 // which the pointer leaves free

} // namespace

PointedPlate::PointedPlate()
    : _plate(addChild(make<NineSlice>(AssetsManager::current().getTexture("poiToolTipBg")))),
      _pointer(addChild(make<Image>(AssetsManager::current().getTexture("poiToolTipPointer"))))
{
    _pointer->setPivot(ROOT.x, ROOT.y);
    placePointer();
}

void PointedPlate::setWidth(double width)
{
    _plate->setWidth(width);
    placePointer();
}

void PointedPlate::pointAt(Point place)
{
    _place = place;
    placePointer();
}

void PointedPlate::placePointer()
{
    const double right = _plate->width() - RIGHT, middle = (LEFT + right) / 2;
    const Point place = _place.value_or(Point{middle, BOTTOM});
    const auto along = [](double at, double from, double to) {
        // Halving the span keeps the limits of the clamp in order on a short edge. For a width of
        // 100 the horizontal span is 10 to 88, so the corner is 39 and the pointer stays at 49;
        // for 200 it can move between 52 and 146. The vertical span of 84 leaves just the middle,
        // 51.
        const double corner = std::min(CORNER, (to - from) / 2);
        return std::clamp(at, from + corner, to - corner);
    };
    // A place level with the plate gets a side edge. One exactly on TOP or BOTTOM counts as
    // outside, which is how the default place at BOTTOM gets the lower edge.
    if (place.y > TOP && place.y < BOTTOM) {
        const bool isRight = place.x > middle;
        _pointer->setPosition(isRight ? right : LEFT, along(place.y, TOP, BOTTOM));
        _pointer->setRotation(MathUtil::degreesToRadians(isRight ? -90 : 90));
    } else {
        const bool isBelow = place.y >= BOTTOM;
        _pointer->setPosition(along(place.x, LEFT, right), isBelow ? BOTTOM : TOP);
        _pointer->setRotation(MathUtil::degreesToRadians(isBelow ? 0 : 180));
    }
}
