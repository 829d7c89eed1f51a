#include "view/map/MapArrow.h"

#include "managers/AssetsManager.h"
#include "utils/DisplayUtil.h"
#include "utils/MathUtil.h"
#include "view/map/IMapControl.h"
#include "view/map/Map.h"
#include "view/map/OccupiedAreas.h"

#include <algorithm>
#include <numbers>
#include <utility>
#include <vector>

namespace {

constexpr double ARROW_BOUNCE_DELAY = 0.1; // seconds between the arrow's appearance and its first bounce
constexpr double BOUNCE_AREA_LENGTH = 150, BOUNCE_AREA_WIDTH = 92; // of the area in which the arrow bounces
// A diagonal arrow needs a square of this size, which reaches beyond the arrow's tip.
constexpr double DIAGONAL_BOUNCE_AREA_SIZE = 165, DIAGONAL_BOUNCE_AREA_OVERLAP = 30;
constexpr double MIN_ARROW_POSITION_CHANGE = 1; // the arrow stays where it is if it would move by less
// The arrow usually comes from above. It comes from a side only if it covers less there by at least this share of its
// area, and from below or from a corner only if by at least twice this share.
constexpr double SIDE_PLACEMENT_PENALTY = 0.15;

} // namespace

void MapArrow::hide()
{
    if (!_picture)
        return;
    _picture->name.clear();
    DisplayUtil::fade(*std::exchange(_picture, nullptr));
    std::exchange(_touchArea, nullptr)->dispose();
    std::exchange(_centerTouchArea, nullptr)->dispose();
}

void MapArrow::pointAt(int levelNo)
{
    const IMapControl* node = _map.node(levelNo);
    const std::optional<Placement> way = node ? findPlacement(*node) : std::nullopt;
    if (way && isShown() && levelNo == _levelNo &&
        (way->bounds.center() - _bounds.center()).length() < MIN_ARROW_POSITION_CHANGE)
        return; // showing the same arrow again would make it blink
    hide();
    _levelNo = levelNo;
    if (!way)
        return;
    _bounds = way->bounds;
    _picture = _map.layer().addChild(
        DisplayUtil::showArrow(AssetsManager::current().getTexture("panels/tutorialArrow"), way->tip,
                               {.angle = MathUtil::degreesToRadians(way->angle), .delay = ARROW_BOUNCE_DELAY}));
    _picture->name = "arrow";
    constexpr double HALF_TOUCH_AREA_SIZE = 24;
    const Point middle = _bounds.center();
    _touchArea = addTouchArea(_bounds, 0);
    _centerTouchArea = addTouchArea({middle.x - HALF_TOUCH_AREA_SIZE, middle.y - HALF_TOUCH_AREA_SIZE,
                                     2 * HALF_TOUCH_AREA_SIZE, 2 * HALF_TOUCH_AREA_SIZE},
                                    _map.layer().childCount());
}

/// Adds an invisible area that passes taps on to the arrow's target, because many players tap the arrow itself.
Ref<Quad> MapArrow::addTouchArea(const Rect& room, size_t layer)
{
    const Ref<Quad> area = _map.layer().addChildAt(make<Quad>(room.width, room.height), layer);
    area->setPosition(room.x, room.y);
    area->setAlpha(0);
    DisplayUtil::addTouchAction(*area, {.onRelease = [this](Point) {
        if (IMapControl* node = _map.node(_levelNo))
            node->simulateTap();
    }});
    return area;
}

Rect MapArrow::boundsAt(const IMapControl& node) const
{
    if (isShown() && _map.node(_levelNo) == &node)
        return _bounds;
    const std::optional<Placement> way = findPlacement(node);
    return way ? way->bounds : Rect();
}

/// Returns nothing for nodes at which arrows never point.
std::optional<MapArrow::Placement> MapArrow::findPlacement(const IMapControl& node) const
{
    const std::optional<Point> place = node.asTutorialArrow();
    if (!place)
        return {};
    const Point tip = _map.layer().fromGlobal(*place);
    constexpr double TIP_TO_TARGET_CENTER_DISTANCE = 44; // from the middle of a sign or number to the arrow's tip
    const double foot = node.isPoi() ? 72 : 46;          // from the middle of the house or level to an arrow below it
    const Point middle = tip + Point{0, TIP_TO_TARGET_CENTER_DISTANCE}, below = node.pos() + Point{0, foot};
    std::vector<Placement> ways{
        {tip, 0, 0, {tip.x - BOUNCE_AREA_WIDTH / 2, tip.y - BOUNCE_AREA_LENGTH, BOUNCE_AREA_WIDTH, BOUNCE_AREA_LENGTH}},
        {below,
         180,
         2 * SIDE_PLACEMENT_PENALTY,
         {below.x - BOUNCE_AREA_WIDTH / 2, below.y, BOUNCE_AREA_WIDTH, BOUNCE_AREA_LENGTH}}};
    for (const double side : {1.0, -1.0}) {
        const auto roomBeside = [side](Point end, double width, double top, double height) {
            return Rect{side > 0 ? end.x : end.x - width, end.y + top, width, height};
        };
        const Point beside = middle + Point{side * TIP_TO_TARGET_CENTER_DISTANCE, 0};
        ways.push_back({beside, side * 90, SIDE_PLACEMENT_PENALTY,
                        roomBeside(beside, BOUNCE_AREA_LENGTH, -BOUNCE_AREA_WIDTH / 2, BOUNCE_AREA_WIDTH)});
        const Point above = middle + Point{side, -1} * (TIP_TO_TARGET_CENTER_DISTANCE * std::numbers::sqrt2 / 2);
        ways.push_back({above, side * 45, 2 * SIDE_PLACEMENT_PENALTY,
                        roomBeside(above - Point{side, -1} * DIAGONAL_BOUNCE_AREA_OVERLAP, DIAGONAL_BOUNCE_AREA_SIZE,
                                   -DIAGONAL_BOUNCE_AREA_SIZE, DIAGONAL_BOUNCE_AREA_SIZE)});
    }
    const OccupiedAreas& areas = _map.occupiedAreas();
    return std::ranges::min(
        ways, {}, [&](const Placement& way) { return areas.overlapPenaltyAt(way.bounds, &node) + way.penalty; });
}
