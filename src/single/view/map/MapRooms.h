#pragma once

#include "display/DisplayObject.h"
#include "utils/LayoutManager.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

/// What stands on a map and wants to be seen. Whoever looks for a place there takes one that hides little, and tells
/// what it takes.
class MapRooms {
public:
    /// How bad it is to hide a number, a sign or a counter; a picture is 1.
    static constexpr double TEXT = 3;

    explicit MapRooms(const Rect& ground) : _free(betweenBars(ground)) {}

    void add(const Rect& place, double weight = 1, const DisplayObject* owner = nullptr)
    {
        _rooms.push_back({place, weight, owner});
    }
    /// How much is hidden when something stands at this place, of it or by it; but for what belongs to the owner. A
    /// corner of several things is better than half of one.
    double hiddenAt(const Rect& place, const DisplayObject* owner = nullptr) const
    {
        constexpr double BARS = 3, GROWTH = 1.5;
        double sum = BARS * (1 - intersect(place, _free).area() / place.area());
        for (const Room& other : _rooms)
            if (const double both = intersect(place, other.place).area(); both > 0 && (!owner || other.owner != owner))
                sum += other.weight * std::pow(both / std::min(place.area(), other.place.area()), GROWTH);
        return sum;
    }

    std::vector<Rect> places() const
    {
        std::vector<Rect> places;
        for (const Room& room : _rooms)
            places.push_back(room.place);
        return places;
    }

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

private:
    struct Room {
        Rect place;
        double weight;
        const DisplayObject* owner;
    };
    std::vector<Room> _rooms;
    Rect _free;
};
