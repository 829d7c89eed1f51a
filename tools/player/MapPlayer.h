#pragma once

#include "LevelPlayer.h"
#include "base/Owner.h"

#include <string>
#include <vector>

class IMapControl;
class Map;
class Button;
class TutorialPanel;

/// Plays as somebody who does what the game asks for: follows its hints, presses the main button of whatever is open,
/// goes on the map to what comes next, wins the levels.
class MapPlayer : public Owner {
public:
    explicit MapPlayer(std::function<void(double)> play);
    MapPlayer(const MapPlayer&) = delete; // it listens

    inline static Static<double> READING{1.2}; // seconds for a hint

    /// Plays until that is true; false when nothing goes on any more.
    bool playUntil(const std::function<bool()>& isTrue, int mostSteps = 20'000);
    /// Does one thing, or waits a moment.
    void step();

    /// The one that shows, or none.
    static const TutorialPanel* hint();
    /// That leads on from whatever is open, if a finger reaches it.
    static const Button* mainButton();
    /// Does what it asks for.
    static void obey(const TutorialPanel& hint, LevelPlayer& player);

    /// What it has done, the latest last.
    const std::string& story() const { return _story; }

private:
    static constexpr int HESITATION = 5; // steps before something else is tried

    LevelPlayer _player;
    std::string _story;
    int _idle = 0;                 // steps without anything to do
    int _level = 0;                // that it has begun
    std::vector<int> _shownLevels; // where the map has told to look

    bool isHesitating() const { return _idle % HESITATION == HESITATION - 1; }
    bool followHint();
    bool pressButton();
    bool pressButton(const std::string& name);
    bool goOn();
    bool playOn();
    bool throwBomb();
    bool tapMiddle();
    bool goOnMap();
    IMapControl* nextPlace(const Map& map) const;
    bool tapPlace(IMapControl& place);
};
