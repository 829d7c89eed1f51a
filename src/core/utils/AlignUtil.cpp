/*
 * Places, scales and flies display objects in relation to a `Source` or to each other. `alignX`
 * and `alignY` do the basic work: the methods for edges and middles only choose the `part` to
 * pass, and `align`, `multiAlign`, `fit` and `placeAround` build on those. Both measure the target
 * by its bounds, not its position, so a pivot or rotation doesn't shift the result. Methods that
 * take a `Source` leave the target alone if the source has no bounds or the target is null. The
 * only shared state is `ROUND_COORDINATES`, which many of the methods consult before they set a
 * position.
 */
#include "utils/AlignUtil.h"

#include "display/Stage.h"
#include "tween/Tweens.h"
#include "utils/ArrayUtil.h"
#include "utils/LayoutManager.h"
#include "utils/MathUtil.h"

namespace {

double roundIfEnabled(double coordinate)
{
    return AlignUtil::ROUND_COORDINATES ? MathUtil::round(coordinate) : coordinate;
}

/// The bounds that the target would have at the position 0, 0. They don't begin at 0, 0 if the target is rotated or has
/// a pivot.
Rect boundsAtOrigin(const DisplayObject& target)
{
    // A target at x 50 whose bounds begin at 30 gets -20 here: its left edge lies 20 to the left
    // of its position.
    Rect bounds = target.bounds();
    bounds.x -= target.x();
    bounds.y -= target.y();
    return bounds;
}

/// Aligns the target horizontally within the source: `part` is 0 for the left edge, 0.5 for the middle and 1 for the
/// right edge.
void alignX(const AlignUtil::Source& source, DisplayObject* target, double part, double offset)
{
    if (!source.hasBounds() || !target)
        return;
    const Rect own = boundsAtOrigin(*target);
    // The free space is divided by `part`, then the target's own offset is taken off. With a
    // source at x 100 of width 200 and a target of width 50 whose `own.x` is -25, the middle gives
    // 100 + 75 + 25 = 200, so the target covers 175 to 225.
    target->setX(roundIfEnabled(source.rect().x + (source.rect().width - own.width) * part - own.x + offset));
}

void alignY(const AlignUtil::Source& source, DisplayObject* target, double part, double offset)
{
    if (!source.hasBounds() || !target)
        return;
    const Rect own = boundsAtOrigin(*target);
    target->setY(roundIfEnabled(source.rect().y + (source.rect().height - own.height) * part - own.y + offset));
}

/// Returns the two words of "alignLeft-alignTop"; the second one is empty for a single word.
std::pair<std::string_view, std::string_view> splitAtHyphen(std::string_view word)
{
    // Without a hyphen, `find` returns `npos`. Both limits to the word's size keep `substr` from
    // throwing, so the second part becomes empty.
    const size_t hyphen = std::min(word.find('-'), word.size());
    return {word.substr(0, hyphen), word.substr(std::min(hyphen + 1, word.size()))};
}

/// Returns the nearest position at which the whole object is on the stage, with half its width as a margin, since the
/// curve through the points can go beyond them.
Point nearestPositionOnStage(const DisplayObject& object, Point place)
{
    const Stage* stage = object.stage();
    if (!stage)
        return place;
    const Matrix toStage = object.parent()->matrixTo(stage);
    const Rect bounds = toStage.boundsOf(object.bounds());
    // Where the middle of the object would be on the stage if it stood at `place`: its present
    // middle, moved by the same way as its position.
    const Point middle = bounds.center() + toStage * place - toStage * object.position();
    // Keeps the middle one object width away from the edges, on both axes. For a width of 100 and
    // a size of 800, 780 becomes 700 and 20 becomes 100. If the width is more than half the size,
    // both limits can't hold, and the outer `max` yields the middle, `size / 2`.
    const auto within = [room = bounds.width](double coordinate, double size) {
        return std::max(std::min(coordinate, size - room), std::min(room, size / 2));
    };
    const Point seen{within(middle.x, AlignUtil::STAGE_WIDTH), within(middle.y, AlignUtil::STAGE_HEIGHT)};
    // The correction is made in stage coordinates and then converted back, since the object's
    // position counts in its parent's coordinates.
    return toStage.inverse() * (toStage * place + seen - middle);
}

} // namespace

std::string AlignUtil::oppositeDirection(std::string_view alignType)
{
    constexpr std::pair<std::string_view, std::string_view> OPPOSITES[] = {
        {ALIGN_LEFT, ALIGN_RIGHT}, {ALIGN_RIGHT, ALIGN_LEFT}, {ALIGN_TOP, ALIGN_BOTTOM}, {ALIGN_BOTTOM, ALIGN_TOP}};
    // A word that isn't in the table, such as `ALIGN_CENTER`, is returned unchanged.
    const auto opposite = [&](std::string_view word) {
        const auto found = std::ranges::find(OPPOSITES, word, &std::pair<std::string_view, std::string_view>::first);
        return std::string(found == std::end(OPPOSITES) ? word : found->second);
    };
    const auto [first, second] = splitAtHyphen(alignType);
    return second.empty() ? opposite(first) : opposite(first) + "-" + opposite(second);
}

std::optional<Rect> AlignUtil::getMultiBounds(const std::vector<DisplayObject*>& elements)
{
    if (elements.empty())
        return {};
    // Starts with the first element instead of an empty rectangle, which would draw the point 0, 0
    // into the result. Position and size are used as they are, so a pivot or rotation isn't
    // allowed for.
    Rect all{elements.front()->x(), elements.front()->y(), elements.front()->width(), elements.front()->height()};
    for (const DisplayObject* element : elements)
        all = ::unite(all, {element->x(), element->y(), element->width(), element->height()});
    return all;
}

Point AlignUtil::getCenterMiddle(const Source& source, const DisplayObject* target, Point offsets)
{
    if (!source.hasBounds() || !target)
        return {};
    // The result is the way that the target has to move, not its new position. It is cut towards
    // zero, so -3.7 becomes -3, but the offsets are added afterwards and keep their fractions.
    const Point way = source.rect().center() - target->bounds().center();
    return Point{std::trunc(way.x), std::trunc(way.y)} + offsets;
}

void AlignUtil::center(const Source& source, DisplayObject* target, double offset)
{
    alignX(source, target, 0.5, offset);
}
void AlignUtil::left(const Source& source, DisplayObject* target, double offset)
{
    alignX(source, target, 0, offset);
}
void AlignUtil::right(const Source& source, DisplayObject* target, double offset)
{
    alignX(source, target, 1, offset);
}
void AlignUtil::middle(const Source& source, DisplayObject* target, double offset)
{
    alignY(source, target, 0.5, offset);
}
void AlignUtil::top(const Source& source, DisplayObject* target, double offset)
{
    alignY(source, target, 0, offset);
}
void AlignUtil::bottom(const Source& source, DisplayObject* target, double offset)
{
    alignY(source, target, 1, offset);
}

void AlignUtil::centerMiddle(const Source& source, DisplayObject* target, Point offsets)
{
    center(source, target, offsets.x);
    middle(source, target, offsets.y);
}

void AlignUtil::align(const Source& source, DisplayObject* target, std::string_view alignType, Point offsets)
{
    // Each word moves the target along one axis only, so a single word leaves the other coordinate
    // as it is. Unknown and empty words do nothing.
    const auto [first, second] = splitAtHyphen(alignType);
    for (const std::string_view word : {first, second}) {
        if (word == ALIGN_LEFT)
            left(source, target, offsets.x);
        else if (word == ALIGN_CENTER)
            center(source, target, offsets.x);
        else if (word == ALIGN_RIGHT)
            right(source, target, offsets.x);
        else if (word == ALIGN_TOP)
            top(source, target, offsets.y);
        else if (word == ALIGN_MIDDLE)
            middle(source, target, offsets.y);
        else if (word == ALIGN_BOTTOM)
            bottom(source, target, offsets.y);
    }
}

void AlignUtil::multiAlign(const std::vector<DisplayObject*>& elements, std::string_view alignType)
{
    if (elements.empty())
        return;
    const auto right = [](const DisplayObject* element) { return element->x() + element->width(); };
    const auto bottom = [](const DisplayObject* element) { return element->y() + element->height(); };
    const auto center = [](const DisplayObject* element) { return element->x() + element->width() / 2; };
    const auto middle = [](const DisplayObject* element) { return element->y() + element->height() / 2; };

    // One element serves as the reference for all others. For an edge it is the outermost element,
    // which stays in place. For `ALIGN_CENTER` and `ALIGN_MIDDLE` it is the first one, which is
    // itself moved to the average beforehand: centres at 10, 20 and 60 meet at 30. The elements
    // must not be null.
    DisplayObject* reference = elements.front();
    if (alignType == ALIGN_LEFT)
        reference = *ArrayUtil::getMinElement(elements, &DisplayObject::x);
    else if (alignType == ALIGN_TOP)
        reference = *ArrayUtil::getMinElement(elements, &DisplayObject::y);
    else if (alignType == ALIGN_RIGHT)
        reference = *ArrayUtil::getMaxElement(elements, right);
    else if (alignType == ALIGN_BOTTOM)
        reference = *ArrayUtil::getMaxElement(elements, bottom);
    else if (alignType == ALIGN_CENTER)
        reference->setX(ArrayUtil::getAvgValue(elements, center) - reference->width() / 2);
    else if (alignType == ALIGN_MIDDLE)
        reference->setY(ArrayUtil::getAvgValue(elements, middle) - reference->height() / 2);
    else
        return;
    for (DisplayObject* element : elements)
        if (element != reference)
            align(reference, element, alignType);
}

void AlignUtil::matchWidth(const DisplayObject* source, DisplayObject* target, double difference)
{
    if (source && target)
        target->setWidth(source->width() + difference);
}

void AlignUtil::matchHeight(const DisplayObject* source, DisplayObject* target, double difference)
{
    if (source && target)
        target->setHeight(source->height() + difference);
}

void AlignUtil::matchSize(const DisplayObject* source, DisplayObject* target, Point difference)
{
    matchWidth(source, target, difference.x);
    matchHeight(source, target, difference.y);
}

void AlignUtil::samePosition(const DisplayObject* source, DisplayObject* target, Point offset)
{
    if (source && target)
        target->setPosition(source->position() + offset);
}

void AlignUtil::position(DisplayObject& target, double x, double y, bool roundCoordinates)
{
    target.setPosition(roundCoordinates ? Point{MathUtil::round(x), MathUtil::round(y)} : Point{x, y});
}

void AlignUtil::scale(DisplayObject& target, double scaleX, double scaleY)
{
    target.setScaleX(scaleX);
    // A `scaleY` of 0 stands for uniform scaling, so it can't be used to flatten the target.
    target.setScaleY(scaleY == 0 ? scaleX : scaleY);
}

void AlignUtil::pivotCenter(DisplayObject* target, bool keepLocation)
{
    if (!target)
        return;
    const Rect own = target->localBounds();
    const Point pivot{roundIfEnabled(own.width / 2), roundIfEnabled(own.height / 2)};
    // Has to be computed before the pivot changes, while the matrix still tells where this point
    // appears in the parent. The pivot is drawn at the object's position, so moving the position
    // there keeps the picture where it was.
    const Point place = target->matrix() * pivot;
    target->setPivot(pivot.x, pivot.y);
    if (keepLocation)
        target->setPosition(place);
}

/// If the target's width or height is 0, only the other one counts.
void AlignUtil::fit(const Source& source, DisplayObject* target, const Fit& how)
{
    if (!source.hasBounds() || !target)
        return;
    // Undoes earlier scaling and rotation, so that the size read next is the target's natural one
    // and repeated calls give the same result.
    target->setScale(1);
    target->setRotation(0);
    const Point size{target->width(), target->height()};
    const Point room = Point{source.rect().width, source.rect().height} * how.differencePercentage;
    std::vector<double> ratios;
    if (size.x != 0)
        ratios.push_back(room.x / size.x);
    if (size.y != 0)
        ratios.push_back(room.y / size.y);
    if (!ratios.empty()) {
        // A target of 100 by 50 in a room of 200 by 200 has the ratios 2 and 4. The smaller one
        // shows it whole; with `invertFit`, the larger one makes it cover the room. With
        // `shrinkOnly`, a ratio of 1 or more leaves the scale at 1.
        const double ratio = how.invertFit ? *std::ranges::max_element(ratios) : *std::ranges::min_element(ratios);
        if (!how.shrinkOnly || ratio < 1)
            target->setScale(std::min(ratio, how.maxScale));
    }
    // Comes after the measuring, which needs the unrotated size, and before the centring, which
    // needs the rotated bounds.
    if (source.rotation() != 0)
        target->setRotation(source.rotation());
    centerMiddle(source, target, how.offsets);
}

Rect AlignUtil::fitRect(const Source& source, DisplayObject* target, Rect rect, double differencePercentage)
{
    if (!source.hasBounds() || !target)
        return rect;
    // Only the size of `rect` counts, not its position. 50 by 100 in a room of 200 by 200 gives
    // the smaller of 4 and 2, so the returned rectangle is 100 by 200. If one side is 0, the other
    // decides; if both are, the scale is 1.
    double ratio = 1;
    const Point room = Point{source.rect().width, source.rect().height} * differencePercentage;
    if (rect.width != 0 && rect.height != 0)
        ratio = std::min(room.x / rect.width, room.y / rect.height);
    else if (rect.width != 0 || rect.height != 0)
        ratio = rect.width != 0 ? room.x / rect.width : room.y / rect.height;
    target->setScale(ratio);
    target->setRotation(source.rotation());
    const Rect own = target->localBounds();
    const Point middle = source.rect().center();
    const Rect fitted{middle.x - rect.width * ratio / 2, middle.y - rect.height * ratio / 2, rect.width * ratio,
                      rect.height * ratio};
    // The target's content may not begin at its origin. If it begins at 10 and the ratio is 2, the
    // position has to be 20 less for the content to begin at the corner of `fitted`.
    target->setPosition(roundIfEnabled(fitted.x - own.x * ratio), roundIfEnabled(fitted.y - own.y * ratio));
    return fitted;
}

std::string_view AlignUtil::placeAround(const Source& source, DisplayObject* target, Point distance,
                                        Point screenPadding)
{
    if (!source.hasBounds() || !target)
        return ALIGN_NONE;
    const Rect& region = source.rect();
    const Rect own = boundsAtOrigin(*target);
    std::string_view side = ALIGN_CENTER_MIDDLE;
    // Tries left, right, top and bottom in this order and takes the first side with enough room.
    // With a region at x 120, a width of 100 and a distance of 10, 10 units remain, so the left
    // side is taken; at x 105 it would be 5 short. Across the chosen direction, `distance` is a
    // shift from the middle, not a gap.
    if (region.x - own.width - distance.x >= 0) {
        side = ALIGN_LEFT;
        target->setX(region.x - distance.x - own.width - own.x);
        middle(source, target, distance.y);
    } else if (region.right() + own.width + distance.x <= STAGE_WIDTH) {
        side = ALIGN_RIGHT;
        target->setX(region.right() + distance.x - own.x);
        middle(source, target, distance.y);
    } else if (region.y - own.height - distance.y >= 0) {
        side = ALIGN_TOP;
        target->setY(region.y - distance.y - own.height - own.y);
        center(source, target, distance.x);
    } else if (region.bottom() + own.height + distance.y <= STAGE_HEIGHT) {
        side = ALIGN_BOTTOM;
        target->setY(region.bottom() + distance.y - own.y);
        center(source, target, distance.x);
    } else {
        centerMiddle(source, target, distance);
    }
    // The room was only checked in one direction, so the target may still stick out in the other.
    // `side` remains the chosen one even if this moves the target.
    keepOnScreen(*target, screenPadding);
    return side;
}

Point AlignUtil::keepOnScreen(DisplayObject& target, Point padding)
{
    const Stage* stage = target.stage();
    const Rect bounds = stage ? target.bounds(*stage) : target.bounds();
    Point move;
    // The padding only counts for a target that sticks out: from -15 with a padding of 5, it moves
    // by 20 and ends at 5, but a target at 2 stays there.
    if (bounds.x < 0)
        move.x = -bounds.x + padding.x;
    if (bounds.y < 0)
        move.y = -bounds.y + padding.y;
    // Replaces the value from the left edge, so a target that is wider than the stage is aligned
    // with the right edge. The vertical check below likewise prefers the bottom.
    if (bounds.right() > STAGE_WIDTH)
        move.x = -(bounds.right() - STAGE_WIDTH + padding.x);
    if (bounds.bottom() > STAGE_HEIGHT)
        move.y = -(bounds.bottom() - STAGE_HEIGHT + padding.y);
    move = {roundIfEnabled(move.x), roundIfEnabled(move.y)};
    target.setPosition(roundIfEnabled(target.x() + move.x), roundIfEnabled(target.y() + move.y));
    return move;
}

void AlignUtil::fixPosition(DisplayObject& view, std::string_view key)
{
    LayoutManager::position(&view, key);
}

void AlignUtil::flip(DisplayObject& object, std::string_view orientation)
{
    Matrix matrix = object.matrix();
    if (orientation == FLIP_HORIZONTAL) {
        // Negating `a` mirrors the content about its origin, so it then extends to the left.
        // Moving the origin to the former right edge makes up for this: an object at x 100 of
        // width 40 gets `tx` 140 and covers 100 to 140 again, provided its content begins at its
        // origin.
        matrix.a = -matrix.a;
        matrix.tx = object.width() + object.x();
    } else if (orientation == FLIP_VERTICAL) {
        matrix.d = -matrix.d;
        matrix.ty = object.height() + object.y();
    }
    object.setMatrix(matrix);
}

Tween AlignUtil::flyPath(Owner& owner, DisplayObject& target, Point destination, FlyPathOptions flight)
{
    // Without given points, the path gets one bend, beside the middle of the straight line. For a
    // distance of 400 and a `curvatureFactor` of 0.25, it lies 100 away from there in a random
    // direction.
    if (flight.points.empty()) {
        const double distance = (destination - target.position()).length();
        const double angle = MathUtil::randomInt(0, 360);
        Point aside = MathUtil::toCartesian({distance * flight.curvatureFactor, angle});
        // The y axis points down, so a negative value bends the path upwards whatever the random
        // angle was.
        if (flight.ballistic)
            aside.y = -std::abs(aside.y);
        flight.points.push_back((target.position() + destination) * 0.5 + aside);
    }
    for (Point& point : flight.points)
        point = nearestPositionOnStage(target, point);
    // Added after the correction above, so that the flight ends exactly at `destination`, even if
    // that is beyond the stage.
    flight.points.push_back(destination);
    // A duration of 0 stands for the default, and a scale of 0 for the target's present `scaleX`;
    // neither can be used to ask for an actual 0.
    const double seconds = flight.duration == 0 ? FLY_PATH_DURATION : flight.duration;
    const DisplayValues values{.path = Path::through(flight.points),
                               .scale = flight.scale == 0 ? target.scaleX() : flight.scale};
    const Ease ease = flight.ease.value_or(Ease::cubicInOut);
    Tween tween = flight.from ? Tweens::current().tweenFrom(owner, target, seconds, values, ease)
                              : Tweens::current().tween(owner, target, seconds, values, ease);
    // The target may be deleted during the delay, hence the weak reference. It is shown only when
    // the flight starts, so a caller can keep it hidden until then.
    tween.after(flight.delay).atStart([view = Weak(&target)] {
        if (view)
            view->setVisible(true);
    });
    return tween;
}

Tween AlignUtil::flyBalisticPath(Owner& owner, DisplayObject& target, Point destination, FlyPathOptions flight)
{
    const Point way = destination - target.position();
    // Turns the way by a right angle, so the side of the bend depends on the direction. With a
    // factor of 0.5, a way of 300, 0 gives 0, -150, a bend above the line, while a flight to the
    // left bends below it.
    const Point aside = Point{way.y, -way.x} * flight.curvatureFactor;
    // Replaces any points of the caller. As the list isn't empty, `flyPath` adds no random bend
    // and `ballistic` has no effect.
    flight.points = {(target.position() + destination) * 0.5 + aside};
    return flyPath(owner, target, destination, std::move(flight));
}

Point AlignUtil::localToLocal(const DisplayObject* source, const DisplayObject* target, Point point)
{
    // Null objects give 0, 0, which a caller can't tell from a real result.
    return source && target ? source->matrixTo(target) * point : Point{};
}
