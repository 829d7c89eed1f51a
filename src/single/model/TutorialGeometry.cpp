/*
 * Turns the table positions of a tutorial step into stage positions and finds places for its
 * arrows. Highlights come first, because the box around the finished highlights decides where an
 * arrow with a direction goes. Nothing is stored here, but the results depend on the screen's size
 * and orientation and on where the views are now, so they have to be computed again when one of
 * these changes.
 */
#include "model/TutorialGeometry.h"

#include "display/DisplayObject.h"
#include "services/Context.h"
#include "systems/board/BoardConfig.h"
#include "utils/AlignUtil.h"
#include "utils/LayoutManager.h"

#include <algorithm>
#include <numbers>

namespace {

/// An arrow changes its side only if it then hides so much less, in square units of the display stage.
constexpr double MIN_HIDDEN_AREA_DIFFERENCE = 400;

} // namespace

// Changes `step` in place, so it needs a freshly read step: a second call would shift and scale
// the highlights again.
void TutorialGeometry::resolvePositions(TutorialVO& step, const DisplayObject* origin, const DisplayObject* board)
{
    for (std::vector<BubbleVO>* bubbles : {&step.bubbles, &step.touchBubbles})
        for (BubbleVO& bubble : *bubbles) {
            if (step.boardBubble)
                bubble = transformBoardBubble(bubble, board);
            bubble = offsetBubble(bubble, step, origin);
        }
    const Rect box = getBubblesBoundingBox(step.bubbles);
    std::vector<ArrowVO> arrows;
    // An arrow without a direction keeps its position, which has to be on the stage already. One
    // with an unknown direction is dropped.
    for (const ArrowVO& arrow : step.arrows)
        if (const auto placed = arrow.direction.empty() ? arrow : determineArrowByDirection(arrow, box))
            arrows.push_back(*placed);
    step.arrows = std::move(arrows);
}

Rect TutorialGeometry::getBubblesBoundingBox(const std::vector<BubbleVO>& bubbles)
{
    Rect box;
    // The first highlight that is not empty replaces the start value. Highlights from x = 10 to 30
    // and from 50 to 60 give a box from 10 to 60.
    for (const BubbleVO& bubble : bubbles)
        if (!bubble.bounds.isEmpty())
            box = box.isEmpty() ? bubble.bounds : unite(box, bubble.bounds);
    return box;
}

BubbleVO TutorialGeometry::transformBoardBubble(BubbleVO bubble, const DisplayObject* board)
{
    constexpr double MAX_TILE_COORDINATE = 10;
    const Rect& tiles = bubble.bounds;
    // A value of exactly 10 still counts as tiles. Without a board the numbers stay as they are.
    if (!board || std::max({tiles.x, tiles.y, tiles.width, tiles.height}) > MAX_TILE_COORDINATE)
        return bubble;
    const double width = BoardConfig::TILE_WIDTH, height = BoardConfig::TILE_HEIGHT;
    bubble.bounds = board->matrixTo(nullptr).boundsOf(
        {tiles.x * width, tiles.y * height, tiles.width * width, tiles.height * height});
    return bubble;
}

/// Moves and scales a highlight together with `origin`. Positions are designed for the default size of the layout. With
/// `stickToOppositeEdge` they follow the right and lower edge of the real screen.
BubbleVO TutorialGeometry::offsetBubble(BubbleVO bubble, const TutorialVO& step, const DisplayObject* origin)
{
    Rect& place = bubble.bounds;
    const bool isWide = Context::isLandscape();
    // Entry 0 is for landscape, entry 1 for portrait. The shift comes before the scaling below and
    // is scaled too.
    if (step.stickToOppositeEdge[isWide ? 0 : 1]) {
        const Point design = LayoutManager::getDefaultLayoutSize(isWide);
        place.x += AlignUtil::STAGE_WIDTH - design.x;
        place.y += AlignUtil::STAGE_HEIGHT - design.y;
    }
    // A scale of 0 counts as 1, otherwise the highlight would shrink to nothing.
    const auto scaleOf = [&step](double scale) { return step.bubblesScale * (scale == 0 ? 1 : scale); };
    const double scaleX = scaleOf(origin ? origin->scaleX() : 1), scaleY = scaleOf(origin ? origin->scaleY() : 1);
    const Point offset = step.bubblesOffset + (origin ? origin->toGlobal({}) : Point());
    // The offset is added after scaling: x = 50 with scale 2 and offset 10 becomes 110, and a
    // width of 30 becomes 60.
    place = {place.x * scaleX + offset.x, place.y * scaleY + offset.y, place.width * scaleX, place.height * scaleY};
    return bubble;
}

std::optional<ArrowVO> TutorialGeometry::determineArrowByDirection(const ArrowVO& arrow, const Rect& box)
{
    constexpr double RIGHT_ANGLE = std::numbers::pi / 2;
    const Point middle = box.center();
    // `position` is the end of the arrow that touches the box; the rest extends outwards, upwards
    // for rotation 0. Storing the box as `target` lets `chooseArrowSide` move the arrow later.
    const auto at = [&arrow, &box](Point place, double rotation) {
        return ArrowVO{
            .position = place + arrow.offsets, .rotation = rotation, .direction = arrow.direction, .target = box};
    };
    if (arrow.direction == "left")
        return at({box.x, middle.y}, -RIGHT_ANGLE);
    if (arrow.direction == "right")
        return at({box.right(), middle.y}, RIGHT_ANGLE);
    if (arrow.direction == "up" || arrow.direction == "top")
        return at({middle.x, box.y}, 0);
    if (arrow.direction == "down" || arrow.direction == "bottom")
        return at({middle.x, box.bottom()}, 2 * RIGHT_ANGLE);
    return std::nullopt;
}

Rect TutorialGeometry::arrowBounds(const ArrowVO& arrow)
{
    constexpr double ARROW_LENGTH = 130, ARROW_HALF_WIDTH = 38; // including the arrow's movement
    const Point way{std::sin(arrow.rotation), -std::cos(arrow.rotation)};
    const Point middle = arrow.position + way * (ARROW_LENGTH / 2);
    // Half the width is the minimum in both directions. An arrow at (100, 200) with rotation 0 has
    // its middle at (100, 135) and covers x from 62 to 138 and y from 70 to 200.
    const double x = std::max(ARROW_HALF_WIDTH, std::abs(way.x) * ARROW_LENGTH / 2);
    const double y = std::max(ARROW_HALF_WIDTH, std::abs(way.y) * ARROW_LENGTH / 2);
    return {middle.x - x, middle.y - y, 2 * x, 2 * y};
}

ArrowVO TutorialGeometry::chooseArrowSide(const ArrowVO& arrow, const std::vector<Rect>& kept)
{
    if (arrow.target.isEmpty())
        return arrow;
    // Adds the area outside the stage to the overlap with the kept places. Where kept places
    // overlap each other, the area counts repeatedly.
    const auto harm = [&kept](const ArrowVO& each) {
        const Rect room = arrowBounds(each);
        double hidden = room.area() - intersect(room, AlignUtil::stageRect()).area();
        for (const Rect& place : kept)
            hidden += intersect(room, place).area();
        return hidden;
    };
    ArrowVO best = arrow;
    // Each side has to beat the best one so far: from 1000, a side with 500 wins, but a later one
    // with 200 does not, as it is not below 100. A moved arrow loses its `offsets`.
    for (const char* side : {"up", "down", "left", "right"})
        if (const ArrowVO other = *determineArrowByDirection({.direction = side}, arrow.target);
            harm(other) < harm(best) - MIN_HIDDEN_AREA_DIFFERENCE)
            best = other;
    return best;
}
