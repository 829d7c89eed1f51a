#include "view/map/Hop.h"

#include "managers/SoundsManager.h"
#include "tween/Tween.h"
#include "tween/Tweens.h"
#include "utils/AlignUtil.h"
#include "utils/MathUtil.h"
#include "view/map/IMapControl.h"

namespace {

constexpr double RISE = 0.8, LAG = 0.25, GROW = 0.2; // seconds

} // namespace

double Hop::fall() const
{
    return _start.isPoi() ? 1.1 : 0.8;
}

double Hop::seconds() const
{
    return RISE + fall() + LAG;
}

Point Hop::begin(DisplayObject& thing, double delay, std::optional<Point> rest) const
{
    // The height of the hop, above the middle between its start and end.
    constexpr double MIN_HEIGHT = 78, HOUSE_EXTRA_HEIGHT = 82, HEIGHT_VARIATION = 10;
    constexpr double MIN_CLIMB = 10; // a smaller climb does not make the hop higher
    thing.setTouchable(false);
    AlignUtil::pivotCenter(&thing, false);
    const Point from = _start.fixedPos(), end = rest.value_or(_start.flyingItemDestination(thing.height()));
    const double scale = thing.scaleX(), climb = from.y - end.y;
    const double least = MIN_HEIGHT + (_start.isPoi() ? HOUSE_EXTRA_HEIGHT : climb > MIN_CLIMB ? climb : 0);
    const double top = (from.y + end.y) / 2 - MathUtil::randomNumber(least, least + HEIGHT_VARIATION);
    thing.setPosition(from);
    thing.setScale(0);
    const auto tween = [&thing](double seconds, const DisplayValues& to, const Ease& ease = Ease::quadOut) {
        return Tweens::current().tween(thing, thing, seconds, to, ease);
    };
    tween(RISE, {.y = top}, Ease::cubicInOut).after(delay);
    tween(fall(), {.y = end.y}, Ease::bounceOut).after(delay + RISE);
    tween(RISE + fall(), {.x = end.x}, Ease::linear).after(delay + LAG);
    tween(GROW, {.scale = scale}).after(delay + LAG).atStart([] {
        SoundsManager::current().playSound("collectFlower1");
    });
    return end;
}

int Hop::side() const
{
    constexpr double MIN_EDGE_DISTANCE = 200; // closer to an edge of the display stage, only one side has room
    const double x = _start.parent()->toGlobal(_start.fixedPos()).x;
    return x < MIN_EDGE_DISTANCE || (x <= AlignUtil::STAGE_WIDTH - MIN_EDGE_DISTANCE && MathUtil::flipCoin()) ? 1 : -1;
}

Point Hop::aside(double height, int minDistance, int maxDistance) const
{
    constexpr double MIN_BOTTOM_DISTANCE = 150; // closer to the bottom of the display stage, rewards must land higher
    const double y = _start.parent()->toGlobal(_start.fixedPos()).y;
    const double fall = y < AlignUtil::STAGE_HEIGHT - MIN_BOTTOM_DISTANCE ? MathUtil::randomInt(-10, 10) : -height / 2;
    return {static_cast<double>(side() * MathUtil::randomInt(minDistance, maxDistance)), fall};
}
