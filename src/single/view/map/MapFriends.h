#pragma once

#include "view/components/MapFriend.h"

#include <vector>

class OccupiedAreas;

/// The friends who stand at a level of the map, partly behind each other. A tap spreads them, the next tap gathers them
/// again.
class MapFriends : public Container {
public:
    static constexpr size_t MAX_LEVEL_FRIENDS = 3;

    MapFriends();

    /// Shows at most `most` of the level's friends, chosen at random, and returns how many. They cover as little as
    /// possible of the occupied areas, and their own area is added to these. `isCurrent` means that the level has the
    /// larger button of the next level.
    int show(int levelNo, int most, bool isCurrent, OccupiedAreas& areas);

private:
    std::vector<Ref<MapFriend>> _friends; // the first friend stands in front
    bool _isAtCurrentLevel = false;
    bool _areFriendsSpread = false;

    Point findFreePosition(OccupiedAreas& areas) const;
    void toggleFriendsSpread();
    void updateFrontFriends();
};
