#pragma once

#include "display/Geometry.h"

#include <vector>

/// A curve from the object's position at the start of a tween to an end point. The object moves along it at constant
/// speed, apart from the ease.
class Path {
public:
    Path() = default;
    /// A curve through all points, in order. It ends at the last one.
    static Path through(std::vector<Point> points);
    /// A Bezier curve with these control points. It ends at the last one.
    static Path bezier(std::vector<Point> controls);

    bool isEmpty() const { return _points.empty(); }
    Point end() const { return _points.back(); }

    /// Sets the start of the curve. Call it once before `positionAt`.
    void setStart(Point start);
    /// The position at a progress from 0 to 1. Outside that range the curve continues in a straight line.
    Point positionAt(double progress) const;

private:
    std::vector<Point> _points;
    bool _passesThroughPoints = true;
    std::vector<Point>
        _controlPoints; // control points with the start: of joined cubic curves, or of one curve of any degree
    std::vector<double> _distancesFromStart; // the curve's length from the start to each of the sample points

    Point pointAtParameter(double parameter) const;
};
