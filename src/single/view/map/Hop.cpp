#include "view/map/Hop.h"

#include "managers/SoundsManager.h"
#include "tween/Tween.h"
#include "tween/Tweens.h"
#include "utils/AlignUtil.h"
#include "utils/MathUtil.h"
#include "view/map/IMapControl.h"

namespace {

// Seconds until the reward is at its highest point, until it also moves sideways, and in which it grows to full size.
constexpr double REWARD_RISE_TIME = 0.8, SIDEWAYS_MOVE_DELAY = 0.25, REWARD_GROW_TIME = 0.2;

} // namespace

double Hop::fallTime() const
{
    return _startNode.isPoi() ? 1.1 : 0.8;
}

double Hop::duration() const
{
    return REWARD_RISE_TIME + fallTime() + SIDEWAYS_MOVE_DELAY;
}

Point Hop::animate(DisplayObject& thing, double delay, std::optional<Point> rest) const
{
    // The height of the hop, above the middle between its start and end.
    constexpr double MIN_HOP_HEIGHT = 78, EXTRA_HOP_HEIGHT_AT_HOUSE = 82, HOP_HEIGHT_VARIATION = 10;
    constexpr double MIN_CLIMB_FOR_HIGHER_HOP = 10; // a smaller climb does not make the hop higher
    thing.setTouchable(false);
    AlignUtil::pivotCenter(&thing, false);
    const Point from = _startNode.fixedPos(), end = rest.value_or(_startNode.flyingItemDestination(thing.height()));
    const double scale = thing.scaleX(), climb = from.y - end.y;
    const double least = MIN_HOP_HEIGHT + (_startNode.isPoi()                 ? EXTRA_HOP_HEIGHT_AT_HOUSE
                                           : climb > MIN_CLIMB_FOR_HIGHER_HOP ? climb
                                                                              : 0);
    const double top = (from.y + end.y) / 2 - MathUtil::randomNumber(least, least + HOP_HEIGHT_VARIATION);
    thing.setPosition(from);
    thing.setScale(0);
    const auto tween = [&thing](double seconds, const DisplayValues& to, const Ease& ease = Ease::quadOut) {
        return Tweens::current().tween(thing, thing, seconds, to, ease);
    };
    tween(REWARD_RISE_TIME, {.y = top}, Ease::cubicInOut).after(delay);
    tween(fallTime(), {.y = end.y}, Ease::bounceOut).after(delay + REWARD_RISE_TIME);
    tween(REWARD_RISE_TIME + fallTime(), {.x = end.x}, Ease::linear).after(delay + SIDEWAYS_MOVE_DELAY);
    tween(REWARD_GROW_TIME, {.scale = scale}).after(delay + SIDEWAYS_MOVE_DELAY).atStart([] {
        SoundsManager::current().playSound("collectFlower1");
    });
    return end;
}

int Hop::landingSide() const
{
    // Closer to an edge of the display stage, only one side has room.
    constexpr double MIN_LANDING_TO_EDGE_DISTANCE = 200;
    const double x = _startNode.parent()->toGlobal(_startNode.fixedPos()).x;
    return x < MIN_LANDING_TO_EDGE_DISTANCE ||
                   (x <= AlignUtil::STAGE_WIDTH - MIN_LANDING_TO_EDGE_DISTANCE && MathUtil::flipCoin())
               ? 1
               : -1;
}

Point Hop::randomLandingOffset(double height, int minDistance, int maxDistance) const
{
    // Closer to the bottom of the display stage, rewards must land higher.
    constexpr double MIN_LANDING_TO_BOTTOM_DISTANCE = 150;
    const double y = _startNode.parent()->toGlobal(_startNode.fixedPos()).y;
    const double fall =
        y < AlignUtil::STAGE_HEIGHT - MIN_LANDING_TO_BOTTOM_DISTANCE ? MathUtil::randomInt(-10, 10) : -height / 2;
    return {static_cast<double>(landingSide() * MathUtil::randomInt(minDistance, maxDistance)), fall};
}
