#pragma once

#include "utils/LayoutManager.h"

#include <vector>

/// Rooms that should stay free when something is put beside them.
struct MapRooms {
    /// The guide's, with his feathers, seen from his feet.
    static constexpr Rect GUIDE{-60, -125, 120, 125};

    /// What the screen's bars and buttons leave free of the ground, however far it is dragged, or of the part of it
    /// that is seen.
    static Rect betweenBars(const Rect& room)
    {
        const Rect bars = LayoutManager::askRectangle("MapScreen.bars"); // and how much smaller it is
        return {room.x + bars.x, room.y + bars.y, room.width - bars.width, room.height - bars.height};
    }

    /// So much of them lies below it.
    static double hiddenBy(const Rect& cover, const std::vector<Rect>& rooms)
    {
        double sum = 0;
        for (const Rect& room : rooms)
            sum += intersect(cover, room).area();
        return sum;
    }
};
