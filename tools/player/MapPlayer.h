#pragma once

#include "LevelPlayer.h"
#include "base/Owner.h"

#include <string>
#include <vector>

class IMapControl;
class Map;

/// Plays as somebody who does what the game asks for: presses the main button of whatever is open, goes on the map to
/// what comes next, wins the levels.
class MapPlayer : public Owner {
public:
    explicit MapPlayer(std::function<void(double)> play);
    MapPlayer(const MapPlayer&) = delete; // it listens

    /// Plays until that is true; false when nothing goes on any more.
    bool playUntil(const std::function<bool()>& isTrue);
    /// Does one thing, or waits a moment.
    void step();

    /// What it has done, the latest last.
    const std::string& story() const { return _story; }

private:
    LevelPlayer _player;
    std::string _story;
    int _idle = 0;                 // steps without anything to do
    std::vector<int> _shownLevels; // where the map has told to look

    bool pressButton();
    bool goOnMap();
    IMapControl* nextPlace(const Map& map) const;
    bool tapPlace(const IMapControl& place);
    void drag(Point way);
};
