#pragma once

#include "display/Geometry.h"

#include <vector>

/// Rooms that should stay free when something is put beside them.
struct MapRooms {
    /// The guide's, with his feathers, seen from his feet.
    static constexpr Rect GUIDE{-60, -125, 120, 125};

    /// So much of them lies below it.
    static double hiddenBy(const Rect& cover, const std::vector<Rect>& rooms)
    {
        double sum = 0;
        for (const Rect& room : rooms)
            sum += intersect(cover, room).area();
        return sum;
    }
};
