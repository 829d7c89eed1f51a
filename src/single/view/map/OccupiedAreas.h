#pragma once

#include "display/DisplayObject.h"
#include "utils/LayoutManager.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

/// A list of occupied areas on a map. Parcels, friends and arrows use it to find a position where they cover little,
/// and then add their own area.
class OccupiedAreas {
public:
    /// The weight of areas with a number, a sign or a counter. Pictures have weight 1.
    static constexpr double TEXT_OVERLAP_WEIGHT = 3;

    explicit OccupiedAreas(const Rect& ground) : _freeArea(areaBetweenBars(ground)) {}

    void add(const Rect& place, double weight = 1, const DisplayObject* owner = nullptr)
    {
        _areas.push_back({place, weight, owner});
    }
    /// Rates how much an area would overlap with occupied areas and the screen's bars; 0 is best. Ignores areas of
    /// `owner`. Small overlaps with several areas are better than a large one with a single area.
    double overlapPenaltyAt(const Rect& place, const DisplayObject* owner = nullptr) const
    {
        constexpr double BARS_OVERLAP_WEIGHT = 3, OVERLAP_SHARE_EXPONENT = 1.5;
        double sum = BARS_OVERLAP_WEIGHT * (1 - intersect(place, _freeArea).area() / place.area());
        for (const Area& other : _areas)
            if (const double both = intersect(place, other.bounds).area(); both > 0 && (!owner || other.owner != owner))
                sum +=
                    other.weight * std::pow(both / std::min(place.area(), other.bounds.area()), OVERLAP_SHARE_EXPONENT);
        return sum;
    }

    std::vector<Rect> areas() const
    {
        std::vector<Rect> places;
        for (const Area& area : _areas)
            places.push_back(area.bounds);
        return places;
    }

    /// Returns the part of an area that the screen's bars and buttons do not cover. The area is the whole map or the
    /// part that fits on the screen.
    static Rect areaBetweenBars(const Rect& area)
    {
        // Position of the free part within the area, and by how much it is smaller than the area.
        const Rect bars = LayoutManager::askRectangle("MapScreen.bars");
        return {area.x + bars.x, area.y + bars.y, area.width - bars.width, area.height - bars.height};
    }

    /// The areas of the buttons that lead to the previous and the next world.
    static std::vector<Rect> worldButtonAreas(int mapNo)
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
    struct Area {
        Rect bounds;
        double weight;
        const DisplayObject* owner;
    };
    std::vector<Area> _areas;
    Rect _freeArea;
};
