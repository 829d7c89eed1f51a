#include "view/map/MapCamera.h"

#include "events/MapEvent.h"
#include "model/LevelsModel.h"
#include "model/MapMerchantModel.h"
#include "model/UserModel.h"
#include "services/Context.h"
#include "tween/Tween.h"
#include "view/map/Map.h"
#include "view/map/MapChest.h"
#include "view/map/MapFlow.h"
#include "view/map/MapLevel.h"
#include "view/map/MapLevelPoi.h"
#include "view/map/MapLock.h"
#include "view/map/MapNextStep.h"
#include "view/map/MoreLevels.h"
#include "view/map/OccupiedAreas.h"
#include "view/screens/MapScreen.h"

#include <cmath>
#include <numbers>

namespace {

constexpr double TOUCH_BLOCK_TIME_AFTER_CAMERA_MOVE =
    0.5; // the map takes no taps for this many seconds after the camera has moved
constexpr double CAMERA_MOVE_DELAY = 0.3, CAMERA_MOVE_LEAD_TIME = 0.1;

/// Limits x and y. Where the limits exclude each other, the result is the middle between them.
Point clampPoint(Point from, Point least, Point most)
{
    const auto along = [](double from, double least, double most) {
        return least > most ? (least + most) / 2 : std::clamp(from, least, most);
    };
    return {along(from.x, least.x, most.x), along(from.y, least.y, most.y)};
}

/// The sign without its rim, which may be covered or out of sight.
Rect signWithoutEdge(const Rect& sign)
{
    constexpr double SIGN_EDGE_WIDTH = 6;
    return {sign.x + SIGN_EDGE_WIDTH, sign.y + SIGN_EDGE_WIDTH, sign.width - 2 * SIGN_EDGE_WIDTH,
            sign.height - 2 * SIGN_EDGE_WIDTH};
}

/// Whether this is the next level or one of its neighbours. Always true for treasures, houses and gates.
bool isNearNextLevel(const IMapControl& node)
{
    constexpr int MAX_LEVEL_DISTANCE = 5;
    return !node.isLevel() || std::abs(node.levelNo() - UserModel::current().nextLevel()) <= MAX_LEVEL_DISTANCE;
}

enum class Visibility { NONE, PART, WHOLE };

/// How much of an area of the map is visible in this window, if the camera shows `middle` in its center.
Visibility visibilityIn(const MapCamera::Window& window, const Rect& area, Point middle)
{
    // Buttons have shadows and levels glow, so a small overlap is not noticed.
    constexpr double MAX_UNNOTICED_OVERLAP = 16;
    const Rect place{area.x - middle.x, area.y - middle.y, area.width, area.height}, &map = window.map;
    if (place.x >= map.right() || place.right() <= map.x || place.y >= map.bottom() || place.bottom() <= map.y ||
        area.isEmpty())
        return Visibility::NONE;
    if (place.x < map.x || place.right() > map.right() || place.y < map.y || place.bottom() > map.bottom())
        return Visibility::PART;
    const bool isCovered = std::ranges::any_of(window.buttons, [&place](const Rect& button) {
        const Rect covered = intersect(button, place);
        return std::min(covered.width, covered.height) > MAX_UNNOTICED_OVERLAP;
    });
    return isCovered ? Visibility::PART : Visibility::WHOLE;
}

/// Returns the center closest to `from` at which `area` is visible. `seen` is the visible area, relative to the center.
Point clampCenterToShow(const Rect& area, Point from, const Rect& seen)
{
    return clampPoint(from, {area.right() - seen.right(), area.bottom() - seen.bottom()},
                      {area.x - seen.x, area.y - seen.y});
}

} // namespace

bool MapCamera::isGateReached() const
{
    const LockVO* lock = _map.currentLock() ? LevelsModel::current().getLock(_map.currentLock()->levelNo()) : nullptr;
    return lock && UserModel::current().isLevelFinished(lock->maxLevel - 1);
}

bool MapCamera::updateZoom(bool tweened, bool hasTutorial)
{
    const SavedMapState& place = Map::savedState;
    const int chosen = place.lastPlayedPoi > 0 ? place.lastPlayedPoi : place.lastPlayedLevel;
    if (chosen != 0 && !tweened && _map.node(chosen))
        return showNode(_map.node(chosen), false);
    if (isGateReached())
        return showNode(nextPoi(), tweened);
    if (_map.currentLock() && _map.currentLevel())
        return (hasTutorial || !tweened) && setFocusTo(tweened);
    if (_map.currentLevel()) {
        if (place.cameraPositions.contains(_map.mapNo()) && _map.currentLevel()->levelNo() == _map.lastLevelNo()) {
            restorePosition();
            return false;
        }
        return showNode(_map.currentLevel(), tweened);
    }
    return showNode(_map.node(_map.lastLevelNo()), true);
}

bool MapCamera::setFocusTo(bool tweened)
{
    if (std::exchange(_skipsNextFocus, false))
        return false;
    if (const IMapControl* level = merchantLevel())
        return showNode(level, false);
    for (const IMapControl* target : {chestToOpen(), nextPoi()})
        if (target)
            return showNode(target, tweened);
    return showNode(_map.currentLevel(), tweened);
}

/// The level at which the merchant is about to appear and speak; null if no merchant is about to.
const IMapControl* MapCamera::merchantLevel() const
{
    if (!MapMerchantModel::current().willStartMerchantPanel())
        return nullptr;
    const int completed = UserModel::current().maxCompletedLevel();
    const IMapControl* next = _map.node(completed + 1);
    return next ? next : _map.node(completed);
}

/// The house at which the arrow points; null if a level is next.
const IMapControl* MapCamera::nextPoi() const
{
    return _map.poi(MapNextStep::nextLevelNo());
}

const IMapControl* MapCamera::chestToOpen() const
{
    const int zone = LevelsModel::current().getZone(UserModel::current().maxCompletedLevel());
    const MapChest* chest = _map.chest(zone);
    return chest && chest->shouldBeAwarded() ? chest : nullptr;
}

void MapCamera::onResize()
{
    if (!_map.sheet().wasMovedByPlayer() && !_map.sheet().haveToMove(_shownCenter))
        showNode(_shownNode, false);
}

bool MapCamera::showNode(const IMapControl* node, bool tweened)
{
    if (!node)
        return false;
    const Point place = findCenterFor(*node);
    _shownNode = node;
    _shownCenter = place;
    const bool hasToMove = _map.sheet().haveToMove(place);
    zoomMap(place, tweened);
    return hasToMove;
}

/// Finds the center of a view that contains the node with its sign and the arrow, or the sign that announces more
/// levels. Of all such views, it takes one where as few signs as possible are cut off by the screen's edge or partly
/// covered by a button, and then one that shows many whole signs. The guide, the next level and its neighbours count
/// more than others.
/// (If the player has just played an older level again, the arrow points at the next level and not at the node.)
Point MapCamera::findCenterFor(const IMapControl& node) const
{
    constexpr double HOUSE_SIGN_HEIGHT = 70;
    constexpr double CAMERA_SEARCH_STEP = 32, MAX_CAMERA_DISTANCE = 480;
    constexpr int SEARCH_DIRECTION_COUNT = 24;
    // What makes a position of the camera better or worse. A sign that the edge of the screen cuts costs 1.
    constexpr double VISIBLE_SIGN_BONUS = 0.2, DISTANCE_PENALTY = 0.001, HIDDEN_NEXT_LEVEL_PENALTY = 1;
    const MoreLevels* promise = node.levelNo() == _map.lastLevelNo() ? _map.moreLevelsSign() : nullptr;
    const IMapControl* way = _map.node(MapNextStep::nextLevelNo());
    const Rect arrow = way ? _map.flow().arrowBoundsAt(*way) : Rect();
    const auto* level = dynamic_cast<const MapLevel*>(node.isPoi() ? _map.currentLevel() : way);
    const bool isOther = level && level != &node && level->isVisible(), hasArrow = isOther && level == way;
    const Rect sign = isOther ? signWithoutEdge(level->visibleBounds()) : Rect();
    const Rect next = hasArrow ? unite(sign, arrow) : sign, ownArrow = way == &node ? arrow : Rect();
    const auto withAll = [&](Point middle) {
        if (promise)
            return nearestCenterShowing(middle, promise->bounds());
        const Point withNext = hasArrow ? nearestCenterShowing(middle, next) : middle;
        const Point withNode = nearestCenterShowing(withNext, node.visibleBounds());
        return ownArrow.isEmpty() ? withNode : nearestCenterShowing(withNode, ownArrow);
    };
    const Rect guide = _map.character().occupiedArea();
    const Window window = this->window();
    const Point usual = limitToBackground(withAll(node.pos() - Point{0, node.isPoi() ? HOUSE_SIGN_HEIGHT : 0}));
    const double farthestSign = MAX_CAMERA_DISTANCE + Point{visibleArea().width, visibleArea().height}.length();
    struct Sign {
        Rect area;
        double weight;
    };
    std::vector<Sign> signs;
    for (const Ref<DisplayObject>& child : _map.layer().children())
        if (const auto* other = dynamic_cast<const IMapControl*>(child.get()); other && other->isVisible())
            if (const Rect sign = other->signBounds();
                !sign.isEmpty() && (sign.center() - usual).length() < farthestSign)
                signs.push_back({signWithoutEdge(sign), isNearNextLevel(*other) ? 3.0 : 1.0});
    const auto cost = [&](Point middle) {
        const Point shown = limitToBackground(middle);
        const Visibility nextVisibility = visibilityIn(window, next, shown);
        double sum = DISTANCE_PENALTY * (shown - usual).length() + 10 * (nextVisibility == Visibility::PART) +
                     (hasArrow ? 5 : HIDDEN_NEXT_LEVEL_PENALTY) * (nextVisibility == Visibility::NONE) +
                     2 * (visibilityIn(window, guide, shown) == Visibility::PART) +
                     10 * (visibilityIn(window, ownArrow, shown) == Visibility::PART);
        for (const auto& [area, weight] : signs)
            if (const Visibility visibility = visibilityIn(window, area, shown); visibility != Visibility::NONE)
                sum += weight * (visibility == Visibility::PART ? 1 : -VISIBLE_SIGN_BONUS);
        return sum;
    };
    Point best = usual;
    double least = cost(best);
    for (double away = CAMERA_SEARCH_STEP; away <= MAX_CAMERA_DISTANCE; away += CAMERA_SEARCH_STEP)
        for (int direction = 0; direction < SEARCH_DIRECTION_COUNT; ++direction) {
            const double angle = 2 * std::numbers::pi * direction / SEARCH_DIRECTION_COUNT;
            const Point other = withAll(usual + Point{std::cos(angle), std::sin(angle)} * away);
            if (const double more = cost(other); more < least) {
                least = more;
                best = other;
            }
        }
    return best;
}

/// The part of the map that is not covered by bars, and the buttons that cover it, relative to the camera's center.
MapCamera::Window MapCamera::window() const
{
    const Rect viewport = _map.sheet().viewport();
    const Point center = viewport.center();
    const double zoom = _map.sheet().allowedDefaultZoom();
    const auto toMap = [&](const Rect& area) {
        return Rect{(area.x - center.x) / zoom, (area.y - center.y) / zoom, area.width / zoom, area.height / zoom};
    };
    Window window{toMap(MapScreen::areaBetweenBars()), {}};
    for (const Rect& button : MapScreen::buttonAreas())
        window.buttons.push_back(toMap(button));
    return window;
}

double MapCamera::focus(std::vector<int>& levelNos, bool tweened)
{
    const IMapControl* first = _map.node(levelNos.front());
    if (!first)
        return 0;
    Rect all = first->visibleBounds();
    std::erase_if(levelNos, [&, free = areaBetweenButtons()](int levelNo) {
        const Rect more = unite(all, _map.node(levelNo)->visibleBounds());
        const bool hasRoom = more == all || (more.width <= free.width && more.height <= free.height);
        all = hasRoom ? more : all;
        return !hasRoom;
    });
    const Point view = findCenterFor(*first), place = levelNos.size() > 1 ? nearestCenterShowing(view, all) : view;
    const double delay = tweened && _map.sheet().haveToMove(place) ? CAMERA_MOVE_DELAY : 0;
    zoomMap(place, tweened, std::max(0.0, delay - CAMERA_MOVE_LEAD_TIME));
    return delay;
}

void MapCamera::moveIntoView(const std::vector<Rect>& areas)
{
    const Point before = _map.sheet().getMapPos().center;
    Point middle = before;
    for (const Rect& area : areas)
        middle = nearestCenterShowing(middle, area);
    if (middle != before)
        zoomMap(middle, true);
}

void MapCamera::focusLater(Point place, const Rect& area, double delay, double duration)
{
    const Point middle = nearestCenterShowing(place, area);
    if (_map.sheet().haveToMove(middle))
        zoomMap(middle, true, delay, duration);
}

/// The part of the map that fits on the screen, relative to its center.
Rect MapCamera::visibleArea() const
{
    const TouchSheet& sheet = _map.sheet();
    const double width = sheet.viewport().width / sheet.allowedDefaultZoom(),
                 height = sheet.viewport().height / sheet.allowedDefaultZoom();
    return {-width / 2, -height / 2, width, height};
}

/// The part of `visibleArea` that no button covers. On a wide screen, buttons stand at the upper edge instead of the
/// lower one.
Rect MapCamera::areaBetweenButtons() const
{
    constexpr double TOP_MARGIN = 56, BOTTOM_MARGIN = 40; // on a wide screen
    const Rect visible = visibleArea();
    Rect area = OccupiedAreas::areaBetweenBars(visible);
    if (AlignUtil::isLandscape()) {
        area.y = visible.y + TOP_MARGIN;
        area.height = visible.height - TOP_MARGIN - BOTTOM_MARGIN;
    }
    return area;
}

/// Returns the center closest to `middle` at which the area is visible between the screen's bars; `middle` itself if it
/// is visible already.
Point MapCamera::nearestCenterShowing(Point middle, const Rect& area) const
{
    const Point shown = limitToBackground(middle);
    const Point wanted = limitToBackground(clampCenterToShow(area, shown, areaBetweenButtons()));
    return wanted == shown ? middle : wanted;
}

/// Returns the center that is really shown, since the map can't be moved beyond the edges of its background.
Point MapCamera::limitToBackground(Point middle) const
{
    const Rect ground = _map.transformedBounds({}), window = this->visibleArea();
    return clampPoint(middle, {ground.x - window.x, ground.y - window.y},
                      {ground.right() - window.right(), ground.bottom() - window.bottom()});
}

void MapCamera::zoomMap(Point place, bool tweened, double delay, double duration)
{
    if (!isMoving() && !_map.sheet().haveToMove(place))
        return;
    _map.setTouchable(false);
    cancelLater(&MapCamera::move);
    cancelLater(&MapCamera::enableTouch);
    if (delay > 0)
        later(delay, &MapCamera::move, place, tweened, duration);
    else
        move(place, tweened, duration);
    later(delay + (duration < 0 ? TouchSheet::THROW_INERTIA_DELAY : duration) + TOUCH_BLOCK_TIME_AFTER_CAMERA_MOVE,
          &MapCamera::enableTouch);
}

void MapCamera::move(Point place, bool tweened, double duration)
{
    _map.sheet().autoZoom(place, tweened, duration);
}

void MapCamera::enableTouch()
{
    Context::dispatcher().send(MapEvent::CHECK_MAP_AVAILABLE);
    _map.character().onMapMoved();
}

void MapCamera::savePosition()
{
    Map::savedState.change().cameraPositions[_map.mapNo()] = _map.sheet().getMapPos();
}

void MapCamera::restorePosition()
{
    const auto& cameras = Map::savedState->cameraPositions;
    if (const auto camera = cameras.find(_map.mapNo()); camera != cameras.end())
        _map.sheet().restoreByPos(camera->second);
}
