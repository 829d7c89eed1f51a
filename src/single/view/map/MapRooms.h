#pragma once

#include "display/DisplayObject.h"
#include "utils/LayoutManager.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

/// A list of occupied areas on a map. Parcels, friends and arrows use it to find a position where they cover little,
/// and then add their own area.
class MapRooms {
public:
    /// The weight of areas with a number, a sign or a counter. Pictures have weight 1.
    static constexpr double TEXT = 3;

    explicit MapRooms(const Rect& ground) : _free(betweenBars(ground)) {}

    void add(const Rect& place, double weight = 1, const DisplayObject* owner = nullptr)
    {
        _rooms.push_back({place, weight, owner});
    }
    /// Rates how much an area would overlap with occupied areas and the screen's bars; 0 is best. Ignores areas of
    /// `owner`. Small overlaps with several areas are better than a large one with a single area.
    double hiddenAt(const Rect& place, const DisplayObject* owner = nullptr) const
    {
        constexpr double BARS_WEIGHT = 3, SHARE_EXPONENT = 1.5;
        double sum = BARS_WEIGHT * (1 - intersect(place, _free).area() / place.area());
        for (const Room& other : _rooms)
            if (const double both = intersect(place, other.place).area(); both > 0 && (!owner || other.owner != owner))
                sum += other.weight * std::pow(both / std::min(place.area(), other.place.area()), SHARE_EXPONENT);
        return sum;
    }

    std::vector<Rect> places() const
    {
        std::vector<Rect> places;
        for (const Room& area : _rooms)
            places.push_back(area.place);
        return places;
    }

    /// Returns the part of an area that the screen's bars and buttons do not cover. The area is the whole map or the
    /// part that fits on the screen.
    static Rect betweenBars(const Rect& area)
    {
        // Its size is how much smaller the free part is than the whole area.
        const Rect bars = LayoutManager::askRectangle("MapScreen.bars");
        return {area.x + bars.x, area.y + bars.y, area.width - bars.width, area.height - bars.height};
    }

    /// The areas of the buttons that lead to the previous and the next world.
    static std::vector<Rect> waysToWorlds(int mapNo)
    {
        constexpr Rect BUTTON_AREA{12, 12, 112, 108};
        std::vector<Rect> areas;
        for (const char* name : {"MapScreen.previousMapButton.map", "MapScreen.nextMapButton.map"})
            if (const std::string key = name + std::to_string(mapNo); LayoutManager::has(key)) {
                const Point corner = LayoutManager::askPoint(key);
                areas.push_back(
                    {corner.x + BUTTON_AREA.x, corner.y + BUTTON_AREA.y, BUTTON_AREA.width, BUTTON_AREA.height});
            }
        return areas;
    }

private:
    struct Room {
        Rect place;
        double weight;
        const DisplayObject* owner;
    };
    std::vector<Room> _rooms;
    Rect _free;
};
