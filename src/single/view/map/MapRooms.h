#pragma once

#include "utils/LayoutManager.h"

#include <string>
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

    /// Of the buttons that lead to the worlds before and after.
    static std::vector<Rect> waysToWorlds(int mapNo)
    {
        constexpr Rect BUTTON{12, 12, 112, 108};
        std::vector<Rect> rooms;
        for (const char* name : {"MapScreen.previousMapButton.map", "MapScreen.nextMapButton.map"})
            if (const std::string key = name + std::to_string(mapNo); LayoutManager::has(key)) {
                const Point corner = LayoutManager::askPoint(key);
                rooms.push_back({corner.x + BUTTON.x, corner.y + BUTTON.y, BUTTON.width, BUTTON.height});
            }
        return rooms;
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
