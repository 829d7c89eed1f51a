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

    /// How long the player looks at a tutorial before following it.
    inline static Static<double> TUTORIAL_READING_SECONDS{1.2};

    /// Plays until the condition is true. Returns false if it still isn't after `mostSteps`, or if there is nothing
    /// left to do.
    bool playUntil(const std::function<bool()>& isTrue, int mostSteps = 20'000);
    /// Does one action, or waits for a moment.
    void step();

    /// Returns the panel of the tutorial that is shown, or null.
    static const TutorialPanel* shownTutorial();
    /// Returns the button that continues from the open panel, or null if there is none that can be reached.
    static const Button* mainButton();
    /// Taps what the tutorial highlights, or the tutorial itself if it only has to be read.
    static void followTutorial(const TutorialPanel& hint, LevelPlayer& player);

    /// All actions so far, one per line, for error messages.
    const std::string& log() const { return _log; }

private:
    // number of steps without an action after which close buttons are tried
    static constexpr int IDLE_STEPS_BEFORE_CLOSING = 5;

    LevelPlayer _player;
    std::string _log;
    int _idleSteps = 0; // steps since the last action; if there are too many, the player gives up
    int _lastStartedLevel = 0;
    std::vector<int> _highlightedLevels; // the next tap goes to one of these levels, which the map has highlighted

    bool canPressClose() const { return _idleSteps % IDLE_STEPS_BEFORE_CLOSING == IDLE_STEPS_BEFORE_CLOSING - 1; }
    bool readTutorial();
    bool pressButton();
    bool pressButton(const std::string& name);
    bool continueGame();
    bool continueLevel();
    bool throwBomb();
    bool tapCenter();
    bool continueOnMap();
    IMapControl* findNextMapControl(const Map& map) const;
    bool tapOnMap(IMapControl& place);
};
