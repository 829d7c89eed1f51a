/*
 * Makes the lit places of a tutorial from objects on the stage or from table data, and tells
 * whether a point lies in one and what a touch there reaches. A place made from an object keeps a
 * weak link to it, which `touchedAt` needs; places read from tables have no link, so it gives null
 * for them.
 */
#include "model/vos/BubbleVO.h"

#include "display/Container.h"
#include "utils/LayoutManager.h"

BubbleVO BubbleVO::around(DisplayObject& object, const Rect& margin, double rectRadius)
{
    // The margin's x and y shift the corner, so a rim of 5 on every side is {-5, -5, 10, 10}.
    const Rect seen = object.bounds(object.root());
    return {.place = {seen.x + margin.x, seen.y + margin.y, seen.width + margin.width, seen.height + margin.height},
            .rectRadius = rectRadius,
            .thing = &object};
}

BubbleVO BubbleVO::of(DisplayObject& thing)
{
    return {.type = Type::THING, .place = thing.bounds(thing.root()), .thing = &thing};
}

std::optional<BubbleVO> BubbleVO::read(const Value& form)
{
    if (form.isText()) {
        const std::string places = LayoutManager::held("TutorialObjects") + ".";
        const Value named = LayoutManager::ask(places + form.text());
        // A name that leads to another name gives none, so names cannot send this round in
        // circles.
        return named.isText() ? std::nullopt : read(named);
    }
    if (form.isList())
        return BubbleVO{.place = {form[0].number(), form[1].number(), form[2].number(), form[3].number()}};
    if (!form.isRecord())
        return std::nullopt;
    const Value type = form["type"], radius = form["rectRadius"];
    // An unknown type becomes `RECT`, while the list form above keeps the default `ROUND_RECT`.
    return BubbleVO{.type = type == "ellipse"      ? Type::ELLIPSE
                            : type == "roundRect"  ? Type::ROUND_RECT
                            : type == "tile"       ? Type::TILE
                            : type == "tileSimple" ? Type::TILE_SIMPLE
                                                   : Type::RECT,
                    .place = {form["x"].number(), form["y"].number(), form["width"].number(), form["height"].number()},
                    .rectRadius = radius ? radius.number() : BubbleVO().rectRadius,
                    .rotation = form["rotation"].number()};
}

bool BubbleVO::contains(Point point) const
{
    if (type != Type::ELLIPSE || !place.contains(point))
        return place.contains(point);
    const Point offset = point - place.center();
    // Offsets are divided by the full size, which puts the rim at 0.5: in a box of 40 by 20, the
    // offset (12, 8) gives 0.3 and 0.4, just on it.
    return std::hypot(offset.x / place.width, offset.y / place.height) <= 0.5;
}

/// Some objects, such as houses on the map, can only be touched on a part of their area. A touch beside that part
/// counts for the first touchable point of a grid over the area.
DisplayObject* BubbleVO::touchedAt(Point point) const
{
    constexpr int GRID = 6;
    // One hidden or untouchable parent is enough to refuse the touch.
    for (const DisplayObject* each = thing.get(); each; each = each->parent())
        if (!each->isVisible() || !each->isTouchable())
            return nullptr;
    const auto hitAt = [this](Point place) { return thing->hitTest(thing->fromGlobal(place)); };
    DisplayObject* hit = thing ? hitAt(point) : nullptr;
    for (int i = 0; thing && !hit && i < GRID * GRID; ++i) {
        // The first cell is 21, column 3 of row 3; after cell 35 the search wraps to 0 at the top
        // left.
        const int cell = (i + GRID * GRID / 2 + GRID / 2) % (GRID * GRID); // starts in the middle of the area
        hit = hitAt(
            {place.x + place.width * (cell % GRID + 0.5) / GRID, place.y + place.height * (cell / GRID + 0.5) / GRID});
    }
    return hit;
}
