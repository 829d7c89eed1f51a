#pragma once

#include "LevelPlayer.h"
#include "base/Owner.h"

#include <string>
#include <vector>

class IMapControl;
class Map;
class Button;
class TutorialPanel;

/// Plays the game like a player who follows all instructions: does what tutorials say, presses the main button of open
/// panels, chooses the next level on the map, and wins it.
class MapPlayer : public Owner {
public:
    explicit MapPlayer(std::function<void(double)> play);
    MapPlayer(const MapPlayer&) = delete; // copies would not receive the map's events

    inline static Static<double> READING{1.2}; // seconds for reading a tutorial

    /// Plays until the condition is true. Returns false if it still isn't after `mostSteps`, or if there is nothing
    /// left to do.
    bool playUntil(const std::function<bool()>& isTrue, int mostSteps = 20'000);
    /// Does one action, or waits for a moment.
    void step();

    /// Returns the panel of the tutorial that is shown, or null.
    static const TutorialPanel* hint();
    /// Returns the button that continues from the open panel, or null if there is none that can be reached.
    static const Button* mainButton();
    /// Does what the tutorial says.
    static void obey(const TutorialPanel& hint, LevelPlayer& player);

    /// All actions so far, one per line, for error messages.
    const std::string& story() const { return _story; }

private:
    static constexpr int HESITATION = 5; // number of steps without an action after which close buttons are tried

    LevelPlayer _player;
    std::string _story;
    int _idle = 0;                 // number of steps without an action
    int _level = 0;                // the last level that was started
    std::vector<int> _shownLevels; // levels that the map has highlighted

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
