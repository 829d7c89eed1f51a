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

/// Plays levels of the running game as a person does: by taps on what is on the screen. It needs a held clock.
class LevelPlayer {
public:
    /// The function lets time pass, in seconds.
    explicit LevelPlayer(std::function<void(double)> play) : _play(std::move(play)) {}

    static GameScreen& screen();
    /// None between two levels or stages.
    static Board* board();

    /// From wherever the game is, until the first tile can be tapped. False when the level does not begin. Whoever has
    /// it before him on the map taps it there, and "Play".
    bool openLevel(int level);
    /// Drags the map if no finger reaches it, and returns false then.
    bool tapPlace(IMapControl& place);
    bool playUntil(const std::function<bool()>& isTrue, double seconds = 30);
    /// Moment by moment.
    void play(double seconds);
    /// Called after each, if anybody wants to watch.
    std::function<void(double seconds)> onMoment;

    /// How often he taps each thing: many people tap all twice.
    inline static Static<int> TAPS{1};
    /// As a person who has seen what is there.
    void tap(Point place);
    /// Without a look.
    void tapAtOnce(Point place);
    /// Until a tap counts.
    static double secondsToSee(Point place);
    void tap(const Tile& tile);
    /// Its middle.
    void tap(const DisplayObject& view);

    /// Takes any pair, or a tile that goes alone; false when there is none.
    bool takePair();
    /// Takes the next tiles of the way that leads to the aim. False at its end.
    bool followWay();
    /// All of them: the level has yet to end, and to tell so.
    bool takeAll();
    /// Follows it to the end, until the screen of the level has gone.
    bool winLevel();
    /// Each free tile gets a face of its own, so that none matches.
    static void endPairs();

private:
    Point _lastTile; // that was tapped, on the stage
    const std::function<void(double)> _play;

    static IMapControl* placeOnMap(int level);
    void drag(Point way);
    void tapAll(std::span<ITile* const> tiles);
};
