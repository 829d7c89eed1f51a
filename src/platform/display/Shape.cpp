/*
 * Turns outlines into triangles once, when they are added, and into vertices at each draw. The add
 * methods all lead to `addPolygon`, which tidies the outline, makes it clockwise and stores it
 * with its triangles and packed colour; curves first become many short edges. Ear clipping and the
 * antialiased border both rely on the clockwise order, so corners must not get into `_polygons` by
 * another way. Bounds and hit tests use the stored outline instead of the triangles.
 */
#include "display/Shape.h"

#include "display/Painter.h"

#include <numbers>

namespace {

/// Returns a positive number if the corners a, b, c are in clockwise order on the screen.
double crossProduct(Point a, Point b, Point c)
{
    // The y axis points down: (0,0), (10,0), (10,10) gives 10 * 10 - 0 * 10 = 100, so clockwise is
    // positive. Corners on one line give 0.
    return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
}

double signedArea(const std::vector<Point>& corners)
{
    // Shoelace formula, positive for clockwise outlines: a clockwise square with sides of 10 sums
    // to 200 and returns 100. For no corners `before` wraps around, but the loop doesn't run.
    double sum = 0;
    for (size_t i = 0, before = corners.size() - 1; i < corners.size(); before = i++)
        sum += corners[before].x * corners[i].y - corners[i].x * corners[before].y;
    return sum / 2;
}

bool isInTriangle(Point p, Point a, Point b, Point c)
{
    // Needs a clockwise triangle. Points on an edge count as inside, so a corner that only touches
    // a possible ear also prevents the cut.
    return crossProduct(a, b, p) >= 0 && crossProduct(b, c, p) >= 0 && crossProduct(c, a, p) >= 0;
}

/// Splits a polygon into triangles by ear clipping: repeatedly cuts off a convex corner whose triangle contains no
/// other corner. Returns indices of `corners`.
std::vector<uint32_t> triangulate(const std::vector<Point>& corners)
{
    // `left` holds the indices of the corners not yet cut off, in outline order, so `corners`
    // itself stays unchanged.
    std::vector<uint32_t> triangles, left(corners.size());
    for (uint32_t i = 0; i < left.size(); ++i)
        left[i] = i;
    const auto isEar = [&](size_t at) {
        const uint32_t a = left[(at + left.size() - 1) % left.size()], b = left[at], c = left[(at + 1) % left.size()];
        // A corner that is straight or points inwards can't be an ear.
        if (crossProduct(corners[a], corners[b], corners[c]) <= 0)
            return false;
        return std::ranges::none_of(left, [&](uint32_t other) {
            return other != a && other != b && other != c &&
                   isInTriangle(corners[other], corners[a], corners[b], corners[c]);
        });
    };
    // Each pass cuts off exactly one corner, even in the fallback, so the loop ends: 5 corners
    // give 3 triangles, which are 9 indices.
    while (left.size() > 2) {
        size_t ear = 0;
        while (ear < left.size() && !isEar(ear))
            ++ear;
        if (ear == left.size())
            ear = 0; // only if the outline crosses itself, which is not supported
        triangles.insert(triangles.end(),
                         {left[(ear + left.size() - 1) % left.size()], left[ear], left[(ear + 1) % left.size()]});
        left.erase(left.begin() + static_cast<ptrdiff_t>(ear));
    }
    return triangles;
}

/// Returns an offset for each corner. Adding it to the corner moves both adjacent edges outwards by 1.
std::vector<Point> outwardOffsets(const std::vector<Point>& corners)
{
    // Turns the edge's direction to its left, which is outwards for clockwise corners: the top
    // edge along (10,0) gives (0,-1), up on the screen. The lower limit of the length avoids a
    // division by zero.
    const auto normal = [](Point from, Point to) {
        const Point along = to - from;
        const double length = std::max(along.length(), 1e-9);
        return Point{along.y / length, -along.x / length};
    };
    std::vector<Point> offsets;
    const size_t count = corners.size();
    for (size_t i = 0; i < count; ++i) {
        const Point a = normal(corners[(i + count - 1) % count], corners[i]);
        const Point b = normal(corners[i], corners[(i + 1) % count]);
        // Dividing a + b by this makes the offset reach exactly 1 along both normals. With the
        // normals (-1,0) and (0,-1) it is 1, and the offset is (-1,-1).
        const double together = 1 + a.x * b.x + a.y * b.y;
        offsets.push_back((a + b) * (1 / std::max(together, 0.25))); // limits the offset at sharp corners
    }
    return offsets;
}

/// Appends points on an arc that starts at the angle `from`. The end point is left out.
void addArc(std::vector<Point>& corners, Point center, double radiusX, double radiusY, double from, double angle)
{
    constexpr double MAX_PIXELS_PER_UNIT = 3; // per stage unit on screens with the highest resolution
    const double radius = std::max(radiusX, radiusY) * MAX_PIXELS_PER_UNIT;
    // A step of 1 / sqrt(radius) keeps each chord within about 1/8 pixel of the arc. A full circle
    // with a radius of 100 units has 300 pixels and gets 109 steps. The limit of 4000 stops the
    // growth at 398 steps.
    const int steps = std::max(2, static_cast<int>(std::ceil(angle * std::sqrt(std::min(radius, 4000.0)))));
    for (int i = 0; i < steps; ++i) {
        const double at = from + angle * i / steps;
        corners.push_back({center.x + std::cos(at) * radiusX, center.y + std::sin(at) * radiusY});
    }
}

} // namespace

void Shape::clear()
{
    _polygons.clear();
    redraw();
}

void Shape::addPolygon(std::vector<Point> corners, Color color, double alpha)
{
    // Corners that coincide would make edges without a direction. `std::unique` only compares
    // neighbours in the list, so the loop after it compares the last corner with the first.
    const auto isSame = [](Point a, Point b) { return (a - b).length() < 1e-6; };
    corners.erase(std::unique(corners.begin(), corners.end(), isSame), corners.end());
    while (corners.size() > 1 && isSame(corners.front(), corners.back()))
        corners.pop_back();
    const bool isGood = std::ranges::all_of(corners, [](Point p) { return std::isfinite(p.x) && std::isfinite(p.y); });
    // Such outlines are ignored without a message, which guarantees at least three finite corners
    // in every stored polygon.
    if (corners.size() < 3 || !isGood)
        return;
    if (signedArea(corners) < 0)
        std::ranges::reverse(corners);
    // Must be done before `corners` is moved into the new polygon.
    std::vector<uint32_t> triangles = triangulate(corners);
    _polygons.push_back({std::move(corners), std::move(triangles), packColor(color, alpha)});
    redraw();
}

void Shape::addRectangle(const Rect& rect, Color color, double alpha)
{
    addPolygon({{rect.x, rect.y}, {rect.right(), rect.y}, {rect.right(), rect.bottom()}, {rect.x, rect.bottom()}},
               color, alpha);
}

void Shape::addRoundedRectangle(const Rect& rect, double radius, Color color, double alpha)
{
    // At most half of the shorter side: a rectangle of 100 x 40 with radius 30 gets 20, so its
    // left and right ends become half circles.
    const double r = std::min({radius, rect.width / 2, rect.height / 2});
    if (r <= 0)
        return addRectangle(rect, color, alpha);
    constexpr double RIGHT_ANGLE = std::numbers::pi / 2;
    const double left = rect.x + r, right = rect.right() - r, top = rect.y + r, bottom = rect.bottom() - r;
    std::vector<Point> corners;
    // Ordered to match the angles: with y pointing down, the quarter from 0 to 90 degrees is the
    // bottom right one, and growing angles run clockwise.
    const Point centers[] = {{right, bottom}, {left, bottom}, {left, top}, {right, top}};
    for (int i = 0; i < 4; ++i) {
        addArc(corners, centers[i], r, r, i * RIGHT_ANGLE, RIGHT_ANGLE);
        const double end = (i + 1) * RIGHT_ANGLE;
        // `addArc` leaves out its end point, but the straight edge to the next arc starts there.
        // If that edge has no length, `addPolygon` drops the repeated corner.
        corners.push_back({centers[i].x + std::cos(end) * r, centers[i].y + std::sin(end) * r});
    }
    addPolygon(std::move(corners), color, alpha);
}

void Shape::addEllipse(const Rect& rect, Color color, double alpha)
{
    std::vector<Point> corners;
    addArc(corners, rect.center(), rect.width / 2, rect.height / 2, 0, 2 * std::numbers::pi);
    addPolygon(std::move(corners), color, alpha);
}

void Shape::addCircle(Point center, double radius, Color color, double alpha)
{
    addEllipse({center.x - radius, center.y - radius, 2 * radius, 2 * radius}, color, alpha);
}

Rect Shape::transformedBounds(const Matrix& space) const
{
    // An empty shape has no size and lies where the matrix puts the point (0,0).
    if (_polygons.empty())
        return {space.tx, space.ty, 0, 0};
    const Point first = space * _polygons[0].corners[0];
    Point least = first, most = first;
    for (const Polygon& figure : _polygons)
        for (const Point corner : figure.corners) {
            // Each corner is transformed by itself, so the bounds stay tight under rotation. The
            // outer half pixel of the antialiased border is not included.
            const Point at = space * corner;
            least = {std::min(least.x, at.x), std::min(least.y, at.y)};
            most = {std::max(most.x, at.x), std::max(most.y, at.y)};
        }
    return {least.x, least.y, most.x - least.x, most.y - least.y};
}

bool Shape::Polygon::contains(Point p) const
{
    bool isInside = false;
    for (size_t i = 0, before = corners.size() - 1; i < corners.size(); before = i++) {
        const Point a = corners[i], b = corners[before];
        // Counts the edges that a ray to the right crosses; an odd number means inside. Comparing
        // with > on both ends counts a shared corner once and skips horizontal edges, which would
        // divide by zero. In a square from 0 to 10, (5,5) crosses one edge and (-5,5) crosses two.
        if ((a.y > p.y) != (b.y > p.y) && p.x < (b.x - a.x) * (p.y - a.y) / (b.y - a.y) + a.x)
            isInside = !isInside;
    }
    return isInside;
}

DisplayObject* Shape::hitTest(Point local)
{
    if (!DisplayObject::hitTest(local))
        return nullptr;
    return std::ranges::any_of(_polygons, [&](const Polygon& figure) { return figure.contains(local); }) ? this
                                                                                                         : nullptr;
}

/// Antialiasing: shrinks the triangles by half a pixel and surrounds them with a border of one pixel that fades out.
void Shape::draw(Painter& painter)
{
    // Half a pixel in the shape's own units: 0.25 at a pixel scale of 2.
    const double half = 0.5 / std::max(painter.pixelScale(), 1e-6);
    std::vector<Vertex> pieces;
    for (const Polygon& figure : _polygons) {
        const std::vector<Point> offsets = outwardOffsets(figure.corners);
        const auto corner = [&](size_t i, double distance, uint32_t color) {
            const Point at = figure.corners[i] + offsets[i] * distance;
            return Vertex{static_cast<float>(at.x), static_cast<float>(at.y), Vertex::NO_TEXTURE, Vertex::NO_TEXTURE,
                          color};
        };
        // `drawQuads` takes four vertices for each piece, so a triangle repeats its last corner.
        for (size_t i = 0; i + 2 < figure.triangles.size(); i += 3) {
            const Vertex last = corner(figure.triangles[i + 2], -half, figure.color);
            pieces.insert(pieces.end(), {corner(figure.triangles[i], -half, figure.color),
                                         corner(figure.triangles[i + 1], -half, figure.color), last, last});
        }
        for (size_t i = 0; i < figure.corners.size(); ++i) {
            const size_t next = (i + 1) % figure.corners.size();
            // The inner corners equal those of the shrunken triangles, so no gap opens between
            // them. Colour 0 makes the outer side fully transparent.
            pieces.insert(pieces.end(), {corner(i, half, 0), corner(next, half, 0), corner(i, -half, figure.color),
                                         corner(next, -half, figure.color)});
        }
    }
    painter.drawQuads(nullptr, pieces);
}
