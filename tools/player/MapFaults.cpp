/*
 * Inspects the map on the screen and describes in words what a player could not see or tap there.
 * Each check asks for the shown map itself and returns an empty list if there is none. Whether
 * something takes taps is measured with hit tests at a grid of points, and whether something is
 * covered by intersecting rectangles; for the guide these are rows of pixels from a picture of him
 * alone. Rectangles are only comparable in the same coordinates, either those of the stage or
 * those of the map's layer. Two steps change the display for a moment and undo it: scrolling to
 * each map element, and moving the guide onto the stage to draw him.
 */
#include "MapFaults.h"

#include "app/Application.h"
#include "codec/Pixels.h"
#include "display/Quad.h"
#include "display/Stage.h"
#include "model/UserModel.h"
#include "services/Context.h"
#include "text/TextField.h"
#include "ui/Button.h"
#include "ui/TouchSheet.h"
#include "utils/AlignUtil.h"
#include "view/components/MerchantGift.h"
#include "view/map/GateToolTip.h"
#include "view/map/HitAreaButton.h"
#include "view/map/IMapControl.h"
#include "view/map/Map.h"
#include "view/map/MapCharacter.h"
#include "view/map/MapChest.h"
#include "view/map/MapFlow.h"
#include "view/map/MapFriends.h"
#include "view/map/MoreLevels.h"
#include "view/map/OccupiedAreas.h"
#include "view/screens/MapScreen.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int TEST_POINTS_PER_SIDE = 12; // a map element or sign is tested at a grid of 12 × 12 points

// Only direct children of the layer are searched, and they keep their drawing order. The
// references keep the elements alive while a check works with them.
std::vector<Ref<IMapControl>> findMapControls(const Map& map)
{
    std::vector<Ref<IMapControl>> places;
    for (const Ref<DisplayObject>& child : map.layer().children())
        if (auto* place = dynamic_cast<IMapControl*>(child.get()); place && place->isVisible())
            places.emplace_back(place);
    return places;
}

std::string formatPosition(Point place)
{
    return std::to_string(std::lround(place.x)) + "," + std::to_string(std::lround(place.y));
}

/// Returns whether the view belongs to the keys in front of a gate. A tap on them opens the gate.
bool isPartOfGateKeys(const DisplayObject* view)
{
    while (view && !dynamic_cast<const GateToolTip*>(view))
        view = view->parent();
    return view != nullptr;
}

/// The part of a map element that takes taps, and its picture.
struct TouchableArea {
    DisplayObject* area;
    const DisplayObject* picture;
    double margin = 1;                   // factor by which the touch area is larger than the picture
    const DisplayObject* sign = nullptr; // a tap on the sign counts for the map element
    bool isGate = false;

    bool isHit(const DisplayObject* hit) const
    {
        // `hit` is tested first because `sign` can be null as well; a point where nothing is hit
        // would otherwise equal a missing sign.
        return hit && (hit->isDescendantOf(*area) || hit == sign || (isGate && isPartOfGateKeys(hit)));
    }

    bool contains(Point onStage) const
    {
        const Point middle = picture->bounds(Context::stage()).center();
        // Moves the point away from the middle by the margin before testing it, which shrinks the
        // shape of the touch area to the size of the picture. With a margin of 1.5, a point 20 to
        // the right of the middle is tested at 30. This asks the area directly, so views lying
        // above it make no difference here.
        return area->hitTest(area->fromGlobal(middle + (onStage - middle) * margin));
    }
};

TouchableArea findTouchableArea(IMapControl& place)
{
    constexpr double LEVEL_TOUCH_SCALE = 1.5;
    // The first `HitAreaButton` among the children decides. Without one, the element is its own
    // touch area and picture, with a margin of 1. The result holds plain pointers, so the element
    // has to outlive it.
    for (const Ref<DisplayObject>& child : place.children())
        if (auto* button = dynamic_cast<HitAreaButton*>(child.get()))
            return {button, button->view().get(), place.isLevel() ? LEVEL_TOUCH_SCALE : 1, place.childByName("sign"),
                    place.isLock()};
    return {&place, &place};
}

// Many views have no name, so the nearest named one above is taken. Without a hit, or if none has
// a name, the answer is "nothing".
std::string nameOf(const DisplayObject* view)
{
    while (view && view->name.empty())
        view = view->parent();
    return view ? view->name : "nothing";
}

/// Returns which part of the picture takes taps, from 0 to 1, and the name of a view that takes the taps on the rest.
/// Returns 1 if the map element takes no taps at all.
std::pair<double, std::string> touchablePart(const TouchableArea& face)
{
    Stage& stage = Context::stage();
    const Rect seen = face.picture->bounds(stage);
    int all = 0, free = 0;
    std::string other;
    for (int i = 0; i < TEST_POINTS_PER_SIDE * TEST_POINTS_PER_SIDE; ++i) {
        const Point point{seen.x + seen.width * (i % TEST_POINTS_PER_SIDE + 0.5) / TEST_POINTS_PER_SIDE,
                          seen.y + seen.height * (i / TEST_POINTS_PER_SIDE + 0.5) / TEST_POINTS_PER_SIDE};
        // Points of the bounding box that lie outside the shape, such as the corners around a
        // round button, count neither for nor against it.
        if (!face.contains(point))
            continue;
        ++all;
        // A point beyond the edge of the stage can't be tapped, so it counts as not free, and
        // "nothing" is noted for it.
        const DisplayObject* hit = AlignUtil::stageRect().contains(point) ? stage.hitTest(point) : nullptr;
        if (face.isHit(hit))
            ++free;
        else
            other = nameOf(hit);
    }
    // If 100 of the 144 points lie in the shape and 70 of them reach the element, the part is 0.7.
    // The name is that of the last point that failed, even if several views are in the way.
    return {all == 0 ? 1 : static_cast<double>(free) / all, other};
}

/// Collects the bounds of texts and signs in the coordinates of `space`. The merchant's parcels only count on levels
/// that are ahead of the player (`isAhead`).
void collectSigns(const DisplayObject& view, const Container& space, bool isAhead, std::vector<Rect>& found)
{
    if (!view.isVisible())
        return;
    // This has to come before the test for texts and the descent into children; otherwise texts in
    // a parcel would be collected even on levels behind the player.
    if (dynamic_cast<const MerchantGift*>(&view))
        return isAhead ? found.push_back(view.bounds(space)) : void();
    if (view.name == "sign" || dynamic_cast<const TextField*>(&view))
        return found.push_back(view.bounds(space));
    if (const auto* group = dynamic_cast<const Container*>(&view))
        for (const Ref<DisplayObject>& child : group->children())
            collectSigns(*child, space, isAhead, found);
}

bool isInside(const Rect& part, const Rect& whole)
{
    // A part may stick out by less than 3 units on each side and still counts as inside.
    constexpr double TOLERANCE = 3;
    return part.x > whole.x - TOLERANCE && part.y > whole.y - TOLERANCE && part.right() < whole.right() + TOLERANCE &&
           part.bottom() < whole.bottom() + TOLERANCE;
}

/// Returns whether the rectangles overlap by more than their edges.
bool overlaps(const Rect& cover, const Rect& room)
{
    constexpr double ROUNDING = 0.5;
    const Rect hidden = intersect(cover, room);
    // The smaller side decides, so a strip of 200 × 0.4 along a shared edge is no overlap.
    return std::min(hidden.width, hidden.height) > ROUNDING;
}

// Also serves as a mark: the checks tell the bubble from the buttons by comparing this name, so no
// button may bear it.
constexpr const char* SPEECH_BUBBLE_NAME = "the guide's speech";

/// Collects buttons of the screen and the guide's speech bubble, which could cover the map.
void collectCoveringAreas(const DisplayObject& view, const Map& map, std::vector<std::pair<std::string, Rect>>& found)
{
    constexpr double SHADOW_WIDTH = 12; // a button's picture includes a shadow of this width, which hides nothing
    // The map's layer is left out with all it contains, since its elements are what could be
    // covered.
    if (!view.isVisible() || &view == &map.layer())
        return;
    if (dynamic_cast<const Dialogue*>(&view))
        return void(found.emplace_back(SPEECH_BUBBLE_NAME, view.bounds(Context::stage())));
    if (dynamic_cast<const Button*>(&view)) {
        const Rect room = view.bounds(Context::stage());
        // The shadow is taken off on each side: a picture of 100 × 60 leaves 76 × 36.
        const Rect seen{room.x + SHADOW_WIDTH, room.y + SHADOW_WIDTH, room.width - 2 * SHADOW_WIDTH,
                        room.height - 2 * SHADOW_WIDTH};
        return void(found.emplace_back(view.name.empty() ? "a button" : view.name, seen));
    }
    if (const auto* group = dynamic_cast<const Container*>(&view))
        for (const Ref<DisplayObject>& child : group->children())
            collectCoveringAreas(*child, map, found);
}

/// Returns the outline of the guide, the bird on the map, in his current pose, as rows of pixels relative to his feet.
/// To get it, draws him alone on white.
std::vector<Rect> findGuideOutline(const Map& map)
{
    constexpr int PIXEL_STEP = 6, MIN_WHITE_BRIGHTNESS = 200;
    // Held by a reference, because he changes his parent twice before this is done.
    const Ref<Clip> guide = map.character().view();
    Stage& stage = Context::stage();
    const Ref<Container> home = guide->parent();
    const Point place = guide->position(), feet = AlignUtil::screenCenter();
    // The order matters: the paper is added last and hides everything else, then the guide is put
    // on top of it. The picture is taken before any time passes, so his pose stays the same.
    const Ref<Quad> paper = stage.addChild(make<Quad>(AlignUtil::STAGE_WIDTH, AlignUtil::STAGE_HEIGHT));
    stage.addChild(guide)->setPosition(feet);
    const Pixels seen = Application::current().picture();
    // The position was overwritten on the stage, so it is set again in the coordinates of his old
    // parent.
    home->addChild(guide)->setPosition(place);
    paper->dispose();

    const auto width = static_cast<size_t>(seen.width), height = static_cast<size_t>(seen.height);
    // Converts pixels to units of the stage. If the picture is twice as wide as the stage, a pixel
    // is 0.5 units and each row is 3 units high.
    const double unit = AlignUtil::STAGE_WIDTH / seen.width;
    std::vector<Rect> rows;
    for (size_t y = 0; y < height; y += PIXEL_STEP) {
        // A pixel takes four bytes: red, green, blue and opacity. It belongs to the guide if red
        // or blue is clearly darker than on white paper; strong green is noticed too, because its
        // red and blue are low.
        const auto isHis = [&seen, from = 4 * y * width](size_t x) {
            const auto pixel = seen.rgba.begin() + static_cast<ptrdiff_t>(from + 4 * x);
            // the picture of a rotated window can have transparent parts, which don't count
            return pixel[3] > 0 && (pixel[0] < MIN_WHITE_BRIGHTNESS || pixel[2] < MIN_WHITE_BRIGHTNESS);
        };
        // Narrows the row from both ends until it begins and ends with a pixel of the guide; gaps
        // between them count as his. Pixels at 3 and 7 give left = 3 and right = 8, so a width of
        // 5. A row without him ends with left == right and is dropped.
        size_t left = 0, right = width;
        while (left < right && !isHis(left))
            ++left;
        while (left < right && !isHis(right - 1))
            --right;
        if (left < right)
            rows.push_back({static_cast<double>(left) * unit - feet.x, static_cast<double>(y) * unit - feet.y,
                            static_cast<double>(right - left) * unit, PIXEL_STEP * unit});
    }
    return rows;
}

/// Returns which part of the sign is covered by the guide, from 0 to 1. `isTurned` mirrors him.
double coveredPart(const Rect& sign, const std::vector<Rect>& silhouette, Point feet, bool isTurned = false)
{
    double hidden = 0;
    for (const Rect& row : silhouette) {
        // Mirrored at the feet, the right edge becomes the left one: a row from -10 to 20 then
        // goes from -20 to 10.
        const double x = feet.x + (isTurned ? -row.right() : row.x);
        // The rows lie below each other without overlapping, so their areas can simply be added.
        hidden += intersect({x, feet.y + row.y, row.width, row.height}, sign).area();
    }
    return hidden / sign.area();
}

/// An area on the map that other views should not cover.
struct VisibleArea {
    std::string name;
    Rect bounds;
    const DisplayObject* owner; // areas with the same owner may overlap, such as a parcel and the button with its time
    bool isMovable = false;     // its position was chosen by the game so that it covers nothing
};

/// Collects what should not be covered on the map, such as numbers, friends and parcels, in the order in which it is
/// drawn.
void collectAreas(const DisplayObject& view, const std::string& owner, const Map& map, std::vector<VisibleArea>& rooms)
{
    if (!view.isVisible())
        return;
    constexpr double FRIEND_HEAD_PART = 0.7; // upper part of a friend's picture; below it is only a thin tip
    const auto add = [&](const std::string& what, bool isMovable = false, double part = 1) {
        // The box and the time button of a parcel both get the parcel as their owner, so they are
        // not reported for covering each other.
        const DisplayObject* thing = dynamic_cast<const MerchantGift*>(view.parent()) ? view.parent() : &view;
        // Views without any area are left out; `checkOverlaps` divides by the area.
        if (const Rect place = view.bounds(map.layer()); !place.isEmpty())
            rooms.push_back(
                {what + " of " + owner, {place.x, place.y, place.width, part * place.height}, thing, isMovable});
    };
    if (dynamic_cast<const MapFriends*>(&view))
        return add("the friend", true, FRIEND_HEAD_PART);
    // Each match ends the descent, so a text inside the button is not collected again as a number.
    if (dynamic_cast<const Button*>(&view)) // button with the time of a parcel
        return add("the time", true);
    if (dynamic_cast<const Clip*>(&view)) // the parcel's box; the clip below it is only its shadow
        return view.parent()->childAt(0) == &view ? void() : add("the parcel", true);
    if (dynamic_cast<const MapChest*>(&view))
        return add("the treasure");
    if (dynamic_cast<const TextField*>(&view))
        return add("the number");
    if (view.name == "sign" || dynamic_cast<const MoreLevels*>(&view))
        return add("the sign");
    if (const auto* group = dynamic_cast<const Container*>(&view))
        for (const Ref<DisplayObject>& child : group->children())
            collectAreas(*child, owner, map, rooms);
}

} // namespace

std::vector<std::string> MapFaults::checkMapFillsScreen()
{
    const Map* map = MapScreen::shownMap();
    if (!map)
        return {};
    std::vector<std::string> faults;
    // Both rectangles are in the coordinates of the sheet, so their edges can be compared
    // directly.
    const Rect window = map->sheet().viewport(), ground = map->bounds(map->sheet());
    constexpr double ROUNDING = 1e-6;
    // The right and bottom edges are sums and can be off by rounding, so they alone get a
    // tolerance: an edge at 759.9999999 still fills a window that ends at 760.
    if (ground.x > window.x || ground.y > window.y || ground.right() + ROUNDING < window.right() ||
        ground.bottom() + ROUNDING < window.bottom())
        faults.push_back("the ground goes from " + formatPosition({ground.x, ground.y}) + " to " +
                         formatPosition({ground.right(), ground.bottom()}) + " only, in a window of " +
                         formatPosition({window.width, window.height}));
    return faults;
}

std::vector<std::string> MapFaults::checkControlsAreTappable()
{
    const Map* map = MapScreen::shownMap();
    if (!map)
        return {};
    std::vector<std::string> faults;
    TouchSheet& sheet = map->sheet();
    // The loop scrolls the map to each element, so its position is kept and restored at the end.
    const TouchSheet::MapPos before = sheet.getMapPos();
    for (const Ref<IMapControl>& place : findMapControls(*map)) {
        const TouchableArea face = findTouchableArea(*place);
        if (place->levelNo() < 0 || !face.area->isVisible())
            continue;
        const Point middle = face.picture->bounds(Context::stage()).center();
        // Brings the element to the center of the screen, as a player could. Its bounds have
        // changed after this, which is why `touchablePart` and the check of the sign read them
        // anew.
        sheet.scroll(AlignUtil::screenCenter() - middle);
        if (const auto [free, other] = touchablePart(face); free < MIN_TOUCHABLE_PART)
            faults.push_back(place->name + " takes taps on " + std::to_string(std::lround(free * 100)) +
                             " % of its face, " + other + " on others");
        const DisplayObject* sign = place->childByName("sign");
        // The element has been scrolled towards the middle by now, so a sign that is still out of
        // sight can't be blamed on the old position of the map.
        if (sign && !isInside(sign->bounds(Context::stage()), sheet.viewport()))
            faults.push_back(place->name + " has its sign out of sight");
    }
    sheet.restoreByPos(before);
    return faults;
}

std::vector<std::string> MapFaults::checkNextStep()
{
    const Map* map = MapScreen::shownMap();
    const IMapControl* place = map ? map->node(map->flow().nextLevelNo()) : nullptr;
    if (!place || !place->isVisible())
        return {};
    Stage& stage = Context::stage();
    std::vector<std::pair<std::string, Rect>> wanted;
    std::vector<std::string> faults;
    if (const DisplayObject* arrow = map->layer().childByName("arrow")) {
        wanted.emplace_back("the arrow", arrow->bounds(stage));
        const Clip* guide = map->character().view();
        // Compared in the coordinates of the layer, with the guide's origin as his feet. He needs
        // no mirroring here, since the outline shows him as he stands now. Without a guide no
        // picture is taken.
        if (guide && coveredPart(arrow->bounds(map->layer()), findGuideOutline(*map),
                                 map->layer().fromGlobal(guide->toGlobal({}))) > MAX_COVERED_PART)
            faults.emplace_back("the guide stands on the arrow");
    }
    std::vector<Rect> signs;
    // Parcels are not wanted here, so `isAhead` is false; only signs and texts have to be seen.
    collectSigns(*place, stage, false, signs);
    for (const Rect& sign : signs)
        wanted.emplace_back("the sign or number of " + place->name, sign);
    std::vector<std::pair<std::string, Rect>> covers;
    collectCoveringAreas(stage, *map, covers);
    // Compares the list with itself, but only the bubble with buttons: two buttons over each other
    // are no fault here.
    for (const auto& [speech, words] : covers)
        for (const auto& [button, covered] : covers)
            if (speech == SPEECH_BUBBLE_NAME && button != SPEECH_BUBBLE_NAME && overlaps(covered, words))
                faults.push_back(button + " covers " + speech);
    if (!place->isTouchable())
        faults.push_back(place->name + " takes no taps");
    // One sign can lead to several messages: one for being out of sight and one for each button or
    // bubble above it.
    for (const auto& [name, room] : wanted) {
        if (!isInside(room, map->sheet().viewport()))
            faults.push_back(name + " is out of sight");
        for (const auto& [other, covered] : covers)
            if (overlaps(covered, room))
                faults.push_back(other + " covers " + name);
    }
    return faults;
}

std::vector<std::string> MapFaults::findCutOffSigns()
{
    constexpr double MIN_VISIBLE_PART = 0.1, MIN_READABLE_PART = 0.85;
    constexpr int NEIGHBOUR_COUNT = 5; // on each side of the next level
    const Map* map = MapScreen::shownMap();
    if (!map)
        return {};
    std::vector<std::pair<std::string, Rect>> covers;
    collectCoveringAreas(Context::stage(), *map, covers);
    // The speech bubble does not count here; only buttons and the bars can cut off a sign.
    std::erase_if(covers, [](const auto& cover) { return cover.first == SPEECH_BUBBLE_NAME; });
    // Calculated once for all signs, because nothing scrolls during this check.
    const Matrix toStage = map->layer().matrixTo(&Context::stage());
    std::vector<std::string> faults;
    const int next = UserModel::current().nextLevel();
    for (const Ref<IMapControl>& place : findMapControls(*map)) {
        // If the next level is 20, levels 15 to 25 are checked. Elements that are no levels are
        // checked wherever they are.
        if (place->isLevel() && std::abs(place->levelNo() - next) > NEIGHBOUR_COUNT)
            continue;
        const Rect sign = toStage.boundsOf(place->signBounds());
        int visible = 0;
        for (int i = 0; i < TEST_POINTS_PER_SIDE * TEST_POINTS_PER_SIDE; ++i) {
            const Point point{sign.x + sign.width * (i % TEST_POINTS_PER_SIDE + 0.5) / TEST_POINTS_PER_SIDE,
                              sign.y + sign.height * (i / TEST_POINTS_PER_SIDE + 0.5) / TEST_POINTS_PER_SIDE};
            // Adds 1 for a point that lies between the bars and under no button, otherwise 0.
            visible +=
                MapScreen::areaBetweenBars().contains(point) &&
                std::ranges::none_of(covers, [point](const auto& cover) { return cover.second.contains(point); });
        }
        const double part = static_cast<double>(visible) / (TEST_POINTS_PER_SIDE * TEST_POINTS_PER_SIDE);
        // Only signs that are cut off partly are reported, which means 15 to 122 of the 144
        // points. With 14 points (0.097) a sign counts as out of sight, with 123 (0.854) as
        // readable.
        if (!sign.isEmpty() && part > MIN_VISIBLE_PART && part < MIN_READABLE_PART)
            faults.push_back(place->name + " is visible to " + std::to_string(std::lround(100 * part)) + " %");
    }
    return faults;
}

std::vector<std::string> MapFaults::checkOverlaps()
{
    constexpr double MAX_OVERLAP_PART = 0.25;
    const Map* map = MapScreen::shownMap();
    if (!map)
        return {};
    std::vector<VisibleArea> rooms;
    // The list has to keep the drawing order, because the loop below takes a later entry for the
    // one on top. The guide and the ways to other worlds are appended last and so count as lying
    // above the map elements.
    for (const Ref<DisplayObject>& child : map->layer().children())
        if (dynamic_cast<const IMapControl*>(child.get()))
            collectAreas(*child, child->name, *map, rooms);
        else if (child->name == "arrow")
            rooms.push_back({"the arrow", child->bounds(), child.get(), true});
    const Rect guide = map->character().occupiedArea(); // includes a margin around the guide
    rooms.push_back({"the guide", {guide.x + 20, guide.y + 10, 80, 110}, map->character().view()});
    // These ways have no owner and are not movable, so they are only compared with movable areas.
    for (const Rect& way : OccupiedAreas::worldButtonAreas(map->mapNo()))
        rooms.push_back({"the way to a world", way, nullptr});
    const Rect free = OccupiedAreas::areaBetweenBars(map->localBounds());
    std::vector<std::string> faults;
    // The part refers to the area that is covered, not to the one that covers it. If 400 of 30 ×
    // 40 = 1200 are hidden, that is 33 % and is reported; 300 are exactly 25 % and are not.
    const auto tell = [&faults](double hidden, const std::string& cover, const VisibleArea& room) {
        if (const double part = hidden / room.bounds.area(); part > MAX_OVERLAP_PART)
            faults.push_back(cover + " covers " + std::to_string(std::lround(part * 100)) + " % of " + room.name);
    };
    for (size_t upper = 0; upper < rooms.size(); ++upper) {
        const VisibleArea& one = rooms[upper];
        // What lies outside the free area is under a bar. Only areas whose position the game has
        // chosen are tested for this.
        if (one.isMovable)
            tell(one.bounds.area() - intersect(one.bounds, free).area(), "a bar", one);
        // Each pair is looked at once, with the later one as the cover. Two areas with fixed
        // positions are not compared.
        for (size_t lower = 0; lower < upper; ++lower)
            if (const VisibleArea& other = rooms[lower]; one.owner != other.owner && (one.isMovable || other.isMovable))
                tell(intersect(one.bounds, other.bounds).area(), one.name, other);
    }
    return faults;
}

std::vector<std::string> MapFaults::checkGuide()
{
    const Map* map = MapScreen::shownMap();
    if (!map || !map->character().view())
        return {};
    // One picture is enough for all places: the outline is relative to the feet, so it can be
    // moved to each place by calculation, without moving the guide himself.
    const std::vector<Rect> silhouette = findGuideOutline(*map);
    const double looks = map->character().view()->scaleX();
    std::vector<std::string> faults;
    const std::vector<Ref<IMapControl>> places = findMapControls(*map);
    for (const Ref<IMapControl>& own : places)
        for (const Ref<IMapControl>& other : places) {
            // The guide is only tried beside levels and houses. `other` may be the same element,
            // so he must not hide its own sign either.
            if (!own->isLevel() && !own->isPoi())
                continue;
            const Point feet = own->characterPos() + Point{0, own->isPoi() ? MapCharacter::OFFSET_Y : 0};
            std::vector<Rect> signs;
            // Beside level 12, the parcels on level 12 and later ones count, but not one on level
            // 11. Beside a house all of them count.
            collectSigns(*other, map->layer(), own->isPoi() || other->levelNo() >= own->levelNo(), signs);
            if (std::ranges::any_of(signs, [&](const Rect& sign) {
                    // The outline shows the direction he has now. If the product is negative, he
                    // would look the other way at this place, so it is mirrored: a scale of -1 and
                    // a direction of 1 give -1. With -0.8 and -1 the result is 0.8, and it is used
                    // as drawn.
                    return coveredPart(sign, silhouette, feet, looks * own->characterDir() < 0) > MAX_COVERED_PART;
                }))
                faults.push_back("beside " + own->name + " the guide hides " + other->name);
        }
    return faults;
}
