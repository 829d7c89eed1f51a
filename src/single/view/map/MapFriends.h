#pragma once

#include "view/components/MapFriend.h"

#include <vector>

class MapRooms;

/// The friends who stand at a level of the map, close together; a tap spreads them, the next one gathers them again.
class MapFriends : public Container {
public:
    static constexpr size_t MAX_LEVEL_FRIENDS = 3;

    MapFriends();

    /// At most so many, by chance; answers with their number. They leave room for the next level's larger button, and
    /// for what stands around it.
    int show(int levelNo, int most, bool isCurrent, MapRooms& rooms);

private:
    std::vector<Ref<MapFriend>> _friends; // the foremost one first
    bool _isCurrent = false;
    bool _areSpread = false;

    Point freePlace(MapRooms& rooms) const;
    void toggle();
    void takeTaps();
};
