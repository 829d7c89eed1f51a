#pragma once

#include "display/Geometry.h"

#include <optional>

class DisplayObject;
class IMapControl;

/// The animation of a reward on the map: it hops out of its level or house and lands beside it. Other classes then fly
/// it to its target.
class Hop {
public:
    explicit Hop(const IMapControl& start) : _startNode(start) {}

    double duration() const;
    /// Starts the animation after the delay. The reward lands at `rest`, or where the level or house puts its rewards.
    /// Returns that position.
    Point animate(DisplayObject& thing, double delay, std::optional<Point> rest = {}) const;
    /// The side of the level on which there is room on the display stage: 1 for right, -1 for left.
    int landingSide() const;
    /// A random offset from the level to a landing position beside it, where a reward of this height stays on the
    /// display stage. The horizontal distance is limited.
    Point randomLandingOffset(double height, int minDistance = 1, int maxDistance = 15) const;

private:
    const IMapControl& _startNode;

    double fallTime() const;
};
