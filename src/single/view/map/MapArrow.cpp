#include "view/map/MapArrow.h"

#include "managers/AssetsManager.h"
#include "utils/DisplayUtil.h"
#include "utils/MathUtil.h"
#include "view/map/IMapControl.h"
#include "view/map/Map.h"
#include "view/map/MapRooms.h"

#include <algorithm>
#include <array>
#include <utility>

namespace {

constexpr double WAIT = 0.1;               // until it hops
constexpr double LENGTH = 150, WIDTH = 92; // of the room in which it hops
constexpr double SAME = 1;                 // between two rooms that are one
constexpr double ODD = 0.15; // so much may be hidden before it comes from a side, and twice that from below

} // namespace

void MapArrow::hide()
{
    if (!_picture)
        return;
    _picture->name.clear();
    DisplayUtil::fade(*std::exchange(_picture, nullptr));
    std::exchange(_ground, nullptr)->dispose();
    std::exchange(_middle, nullptr)->dispose();
}

void MapArrow::pointAt(int levelNo)
{
    const IMapControl* node = _map.node(levelNo);
    const std::optional<Way> way = node ? freestWay(*node) : std::nullopt;
    if (way && isShown() && levelNo == _levelNo && (way->room.center() - _room.center()).length() < SAME)
        return; // it would blink
    hide();
    _levelNo = levelNo;
    if (!way)
        return;
    _room = way->room;
    _picture = _map.layer().addChild(
        DisplayUtil::showArrow(AssetsManager::current().getTexture("panels/tutorialArrow"), way->tip,
                               {.angle = MathUtil::degreesToRadians(way->angle), .delay = WAIT}));
    _picture->name = "arrow";
    constexpr double HALF = 24;
    const Point middle = _room.center();
    _ground = takeTaps(_room, 0);
    _middle = takeTaps({middle.x - HALF, middle.y - HALF, 2 * HALF, 2 * HALF}, _map.layer().childCount());
}

/// Many people tap the arrow itself.
Ref<Quad> MapArrow::takeTaps(const Rect& room, size_t layer)
{
    const Ref<Quad> area = _map.layer().addChildAt(make<Quad>(room.width, room.height), layer);
    area->setPosition(room.x, room.y);
    area->setAlpha(0);
    DisplayUtil::addTouchAction(*area, {.onRelease = [this](Point) {
        if (IMapControl* node = _map.node(_levelNo))
            node->press();
    }});
    return area;
}

Rect MapArrow::roomAt(const IMapControl& node) const
{
    if (isShown() && _map.node(_levelNo) == &node)
        return _room;
    const std::optional<Way> way = freestWay(node);
    return way ? way->room : Rect();
}

/// None to what an arrow never points at.
std::optional<MapArrow::Way> MapArrow::freestWay(const IMapControl& node) const
{
    const std::optional<Point> place = node.asTutorialArrow();
    if (!place)
        return {};
    const Point tip = _map.layer().fromGlobal(*place);
    constexpr Point BESIDE{44, 44};             // a sign or a number, seen from its upper edge
    const double foot = node.isPoi() ? 72 : 46; // seen from its middle
    const Point right = tip + BESIDE, left = tip + Point{-BESIDE.x, BESIDE.y}, below = node.pos() + Point{0, foot};
    const std::array<Way, 4> ways{Way{tip, 0, 0, {tip.x - WIDTH / 2, tip.y - LENGTH, WIDTH, LENGTH}},
                                  {right, 90, ODD, {right.x, right.y - WIDTH / 2, LENGTH, WIDTH}},
                                  {left, -90, ODD, {left.x - LENGTH, left.y - WIDTH / 2, LENGTH, WIDTH}},
                                  {below, 180, 2 * ODD, {below.x - WIDTH / 2, below.y, WIDTH, LENGTH}}};
    MapRooms rooms = _map.rooms();
    rooms.add(_map.character().roomAt(node), MapRooms::TEXT);
    return std::ranges::min(ways, {}, [&](const Way& way) { return rooms.hiddenAt(way.room, &node) + way.odd; });
}
