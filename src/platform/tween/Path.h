#pragma once

#include "display/Geometry.h"

#include <vector>

/// A curved way from the place where an object is when it sets out. It is travelled at an even speed, but for the ease.
class Path {
public:
    Path() = default;
    /// Passes through each point in turn; the last one is the end.
    static Path through(std::vector<Point> points);
    /// Bends towards the points without touching them; the last one is the end.
    static Path bent(std::vector<Point> controls);

    bool isEmpty() const { return _points.empty(); }
    Point end() const { return _points.back(); }

    /// To be called once, before `at`.
    void setOut(Point start);
    /// The place at a part of the way, 0 to 1; below and beyond it goes straight on.
    Point at(double progress) const;

private:
    std::vector<Point> _points;
    bool _isThrough = true;
    std::vector<Point> _curve;    // with the start; cubic pieces that share their ends, or one curve of any degree
    std::vector<double> _lengths; // from the start to each of the evenly spread marks

    Point on(double parameter) const;
};
