#pragma once

#include "view/components/MapFriend.h"

#include <vector>

/// The friends who stand at a level of the map, close together; a tap spreads them, the next one gathers them again.
class MapFriends : public Container {
public:
    static constexpr size_t MAX_LEVEL_FRIENDS = 3;

    /// Something around the level, and how bad it is to hide it.
    struct Taken {
        Rect room;
        double weight = 1;
    };

    MapFriends();

    /// At most so many, by chance; answers with their number. They leave room for the next level's larger button, and
    /// keep away from the rooms around the level that are taken.
    int show(int levelNo, int most, bool isCurrent, const std::vector<Taken>& taken);

private:
    std::vector<Ref<MapFriend>> _friends; // the foremost one first
    bool _isCurrent = false;
    bool _areSpread = false;

    Point freePlace(const std::vector<Taken>& taken) const;
    void toggle();
    void takeTaps();
};
