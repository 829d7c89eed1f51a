#include "tween/Path.h"

#include <algorithm>

namespace {

constexpr size_t SAMPLES_PER_CURVE = 24; // points at which the length of each part of the curve is measured

/// Returns a point of a Bezier curve of any degree, by de Casteljau's algorithm.
Point bezierPoint(const Point* points, size_t count, double t)
{
    Point left[12];
    std::copy_n(points, count, left);
    for (size_t rest = count - 1; rest > 0; --rest)
        for (size_t i = 0; i < rest; ++i)
            left[i] = left[i] + (left[i + 1] - left[i]) * t;
    return left[0];
}

/// Adds two control points between each pair of points, so that the parts of the curve join smoothly.
std::vector<Point> smoothCurve(const std::vector<Point>& points)
{
    std::vector<Point> curve{points[0]};
    for (size_t i = 0; i + 1 < points.size(); ++i) {
        const Point from = points[i], to = points[i + 1];
        const Point before = i > 0 ? points[i - 1] : from, after = i + 2 < points.size() ? points[i + 2] : to;
        const double stretch = (to - from).length();
        // The vector from a point of the curve to its Bezier control point. Its direction is that from `a` to `b`.
        const auto lean = [stretch](Point a, Point b) {
            const double length = (b - a).length();
            return length > 0 ? (b - a) * (stretch / 3 / length) : Point{};
        };
        const bool isFirst = i == 0, isLast = i + 2 >= points.size();
        Point leave = from + lean(before, to), arrive = to - lean(from, after);
        if (isFirst && !isLast) // so that a path through a single point becomes one arc
            leave = from + (arrive - from) * 0.5;
        if (isLast && !isFirst)
            arrive = to + (leave - to) * 0.5;
        curve.insert(curve.end(), {leave, arrive, to});
    }
    return curve;
}

} // namespace

Path Path::through(std::vector<Point> points)
{
    Path path;
    path._points = std::move(points);
    return path;
}

Path Path::bezier(std::vector<Point> controls)
{
    Path path;
    path._points = std::move(controls);
    path._points.resize(std::min<size_t>(path._points.size(), 11));
    path._passesThroughPoints = false;
    return path;
}

void Path::setStart(Point start)
{
    std::vector<Point> points{start};
    points.insert(points.end(), _points.begin(), _points.end());
    _controlPoints = _passesThroughPoints ? smoothCurve(points) : points;
    const size_t marks = SAMPLES_PER_CURVE * (_passesThroughPoints ? _points.size() : 2);
    _distancesFromStart.assign(1, 0);
    Point last = start;
    for (size_t i = 1; i <= marks; ++i) {
        const Point next = pointAtParameter(static_cast<double>(i) / static_cast<double>(marks));
        _distancesFromStart.push_back(_distancesFromStart.back() + (next - last).length());
        last = next;
    }
}

Point Path::pointAtParameter(double parameter) const
{
    if (!_passesThroughPoints)
        return bezierPoint(_controlPoints.data(), _controlPoints.size(), parameter);
    const size_t pieces = (_controlPoints.size() - 1) / 3;
    const double along = parameter * static_cast<double>(pieces);
    const size_t piece = std::min(static_cast<size_t>(along), pieces - 1);
    return bezierPoint(&_controlPoints[piece * 3], 4, along - static_cast<double>(piece));
}

Point Path::positionAt(double progress) const
{
    const double whole = _distancesFromStart.back();
    if (progress <= 0 || progress >= 1 || whole == 0) {
        const Point edge = progress <= 0 ? _controlPoints.front() : _controlPoints.back();
        const Point next = progress <= 0 ? pointAtParameter(0.01) : pointAtParameter(0.99);
        const double beyond = (progress <= 0 ? -progress : progress - 1) * whole, lean = (edge - next).length();
        return lean > 0 ? edge + (edge - next) * (beyond / lean) : edge;
    }
    const double length = progress * whole;
    const auto mark = std::upper_bound(_distancesFromStart.begin(), _distancesFromStart.end() - 1, length);
    const double before = *(mark - 1), step = *mark - before;
    const double part =
        static_cast<double>(mark - 1 - _distancesFromStart.begin()) + (step > 0 ? (length - before) / step : 0);
    return pointAtParameter(part / static_cast<double>(_distancesFromStart.size() - 1));
}
