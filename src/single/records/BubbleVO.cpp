/*
 * Builds highlights from display objects or table data, and tells whether a point lies in one and
 * which object gets a touch there. Areas taken from an object use the coordinates of its root.
 * `contains` tests the shape alone, while `findTouchedObject` asks `target` and, on a miss,
 * samples `bounds`.
 */
#include "records/BubbleVO.h"

#include "display/Container.h"
#include "utils/LayoutManager.h"

BubbleVO BubbleVO::aroundObject(DisplayObject& object, const Rect& margin, double rectRadius)
{
    const Rect seen = object.bounds(object.root());
    // A margin of {-5, -5, 10, 10} turns 100 x 40 at (20, 30) into 110 x 50 at (15, 25).
    return {.bounds = {seen.x + margin.x, seen.y + margin.y, seen.width + margin.width, seen.height + margin.height},
            .rectRadius = rectRadius,
            .target = &object};
}

BubbleVO BubbleVO::withShapeOf(DisplayObject& thing)
{
    return {.type = Type::OBJECT, .bounds = thing.bounds(thing.root()), .target = &thing};
}

std::optional<BubbleVO> BubbleVO::read(const Value& form)
{
    if (form.isText()) {
        const std::string places = LayoutManager::keyForOrientation("TutorialObjects") + ".";
        const Value named = LayoutManager::ask(places + form.text());
        // A name must not lead to another name, so the recursion is at most one step deep and
        // cannot run in a circle.
        return named.isText() ? std::nullopt : read(named);
    }
    if (form.isList())
        return BubbleVO{.bounds = {form[0].number(), form[1].number(), form[2].number(), form[3].number()}};
    if (!form.isRecord())
        return std::nullopt;
    const Value type = form["type"], radius = form["rectRadius"];
    // An unknown or missing type gives `RECT`, whereas the list form above keeps the default
    // `ROUND_RECT`.
    return BubbleVO{.type = type == "ellipse"      ? Type::ELLIPSE
                            : type == "roundRect"  ? Type::ROUND_RECT
                            : type == "tile"       ? Type::TILE
                            : type == "tileSimple" ? Type::TILE_SIMPLE
                                                   : Type::RECT,
                    .bounds = {form["x"].number(), form["y"].number(), form["width"].number(), form["height"].number()},
                    .rectRadius = radius ? radius.number() : BubbleVO().rectRadius,
                    .rotation = form["rotation"].number()};
}

bool BubbleVO::contains(Point point) const
{
    if (type != Type::ELLIPSE || !bounds.contains(point))
        return bounds.contains(point);
    const Point offset = point - bounds.center();
    // With 200 x 100, an offset of (60, 30) gives about 0.42, inside; (80, 40) gives about 0.57,
    // outside.
    return std::hypot(offset.x / bounds.width, offset.y / bounds.height) <= 0.5;
}

/// Some objects, such as houses on the map, can only be touched on a part of their area. A touch beside that part
/// counts for the first touchable point of a grid over the area.
DisplayObject* BubbleVO::findTouchedObject(Point point) const
{
    constexpr int TOUCH_GRID_SIZE = 6;
    // One hidden or untouchable ancestor is enough to block the touch.
    for (const DisplayObject* each = target.get(); each; each = each->parent())
        if (!each->isVisible() || !each->isTouchable())
            return nullptr;
    const auto hitAt = [this](Point place) { return target->hitTest(target->fromGlobal(place)); };
    DisplayObject* hit = target ? hitAt(point) : nullptr;
    for (int i = 0; target && !hit && i < TOUCH_GRID_SIZE * TOUCH_GRID_SIZE; ++i) {
        // Begins at cell 21, column 3 of row 3 counted from 0, runs to 35 and wraps to 0, so no
        // cell is tried twice.
        const int cell = (i + TOUCH_GRID_SIZE * TOUCH_GRID_SIZE / 2 + TOUCH_GRID_SIZE / 2) %
                         (TOUCH_GRID_SIZE * TOUCH_GRID_SIZE); // starts in the middle of the area
        hit = hitAt({bounds.x + bounds.width * (cell % TOUCH_GRID_SIZE + 0.5) / TOUCH_GRID_SIZE,
                     bounds.y + bounds.height * (cell / TOUCH_GRID_SIZE + 0.5) / TOUCH_GRID_SIZE});
    }
    return hit;
}
