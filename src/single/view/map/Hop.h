#pragma once

#include "display/Geometry.h"

#include <optional>

class DisplayObject;
class IMapControl;

/// What was won hops out of its level or house, and comes to rest beside it before it flies on.
class Hop {
public:
    explicit Hop(const IMapControl& start) : _start(start) {}

    double seconds() const;
    /// Answers with where it comes to rest: where its level or house wants it, unless that is told.
    Point begin(DisplayObject& thing, double delay, std::optional<Point> rest = {}) const;
    /// To which side of a level a thing stays on the stage: 1 or -1.
    int side() const;
    /// From a level to a place beside it, where a thing of this height stays on the stage.
    Point aside(double height, int least = 1, int most = 15) const;

private:
    const IMapControl& _start;

    double fall() const;
};
