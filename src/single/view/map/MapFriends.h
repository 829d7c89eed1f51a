#pragma once

#include "view/components/MapFriend.h"

#include <vector>

/// The friends who stand at a level of the map, close together; a tap spreads them, the next one gathers them again.
class MapFriends : public Container {
public:
    static constexpr size_t MAX_LEVEL_FRIENDS = 3;

    /// The rooms around the level are taken: by the map's guide, by other levels.
    explicit MapFriends(std::vector<Rect> taken);

    /// At most so many, by chance; answers with their number. They leave room for the next level's larger button.
    int show(int levelNo, int most, bool isCurrent);

private:
    const std::vector<Rect> _taken;
    std::vector<Ref<MapFriend>> _friends; // the foremost one first
    bool _isCurrent = false;
    bool _areSpread = false;

    Point freePlace() const;
    void toggle();
    void takeTaps();
};
