#pragma once

#include "base/Static.h"
#include "display/Geometry.h"

#include <functional>
#include <span>

class Board;
class DisplayObject;
class GameScreen;
class IMapControl;
class ITile;
class Tile;

/// Plays levels of the running game by tapping on what is on the screen. Only works if time stands still between the
/// calls of `play` (`Clock::isHeld`).
class LevelPlayer {
public:
    /// The player waits by calling `play`, which has to run the game for so many seconds.
    explicit LevelPlayer(std::function<void(double)> play) : _play(std::move(play)) {}

    static GameScreen& gameScreen();
    /// Returns null between two levels or two stages of a house.
    static Board* board();

    /// Opens a level from any screen and waits until its tiles can be tapped. If the level can be played on the shown
    /// map, taps on it there and on "Play". Returns false if the level does not start.
    bool openLevel(int level);
    /// Taps on a level, house or gate of the map. If that can't be reached, drags the map towards it and returns false.
    bool tapOnMap(IMapControl& place);
    /// Plays until the condition is true. Returns false if it is still false after so many seconds.
    bool playUntil(const std::function<bool()>& isTrue, double seconds = 30);
    /// Lets time pass in steps of a quarter of a second.
    void play(double seconds);
    /// Called after each step of `play`, with its length.
    std::function<void(double seconds)> onStep;

    /// Number of taps for each intended one. Tests set it to 2, since many people tap everything twice.
    inline static Static<int> TAPS_PER_TARGET{1};
    /// Waits until a tap there counts, then taps. Buttons ignore taps for a moment after they have appeared.
    void tap(Point place);
    /// Taps without waiting, even if a button there still ignores taps.
    void tapImmediately(Point place);
    /// Returns how long buttons at this position still ignore taps.
    static double secondsUntilTappable(Point place);
    void tap(const Tile& tile);
    /// Taps on the center of a view.
    void tap(const DisplayObject& view);

    /// Takes any pair, or a single tile that needs no partner. Returns false if there is none.
    bool takePair();
    /// Takes the next tiles of the predicted solution. Returns false if there are none left, or if the board no longer
    /// matches it.
    bool followSolution();
    /// Takes all tiles of the solution. The level then still has to finish.
    bool takeAllTiles();
    /// Plays until the level is won and its screen is closed.
    bool winLevel();
    /// Gives each free tile a different symbol, so that no tiles match.
    static void leaveNoFreePair();

private:
    Point _lastTilePosition; // on the display stage; `tap` waits before it taps another tile near it
    const std::function<void(double)> _play;

    static IMapControl* findLevelOnMap(int level);
    void dragMap(Point way);
    void tapTiles(std::span<ITile* const> tiles);
};
