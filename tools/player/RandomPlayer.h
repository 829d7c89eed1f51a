#pragma once

#include "LevelPlayer.h"

#include <deque>
#include <random>
#include <string>
#include <vector>

class Button;
class DisplayObject;

/// Somebody who taps at anything: tiles, boosters, the map, whatever is offered; also twice, with two thumbs, or for
/// too long. Now and then he pauses, looks away for half a minute, arms a bomb and thinks about it; the telephone
/// rings, the device is turned, or the back key is hit. What he buys he may pay for or not, and films are seen to their
/// end, left, or not to be had.
class RandomPlayer {
public:
    RandomPlayer(LevelPlayer& player, unsigned seed) : _player(player), _random(seed) {}

    /// Until the level is over, one way or another. Tells what was wrong with it; "" for nothing.
    std::string playLevel(int level);
    /// Does one thing, wherever the game is.
    void step();
    void tapAnything();
    void turnDevice();

    /// Those that a finger can reach now.
    static std::vector<Button*> buttons();
    /// The same, and what stands on maps.
    static std::vector<const DisplayObject*> things();
    /// The one of this name or label; none when no finger reaches it.
    static Button* button(const std::string& name);
    /// From 0 up to the number.
    int choose(int count) { return std::uniform_int_distribution(0, count - 1)(_random); }
    bool isLucky(double chance) { return std::uniform_real_distribution(0.0, 1.0)(_random) < chance; }

    /// Whatever else is worth a note goes into the path, too.
    void note(std::string what);
    /// Its last steps, to find out what went wrong.
    std::string path() const;

private:
    LevelPlayer& _player;
    std::mt19937 _random;
    std::deque<std::string> _path;
    int _vainTaps = 0; // at pairs that did not go

    void interrupt();
    void interruptLevel();
    void lookAway();
    void changeMind();
    void takePair();
    void throwBomb();
    void touch(Point place);
    void drag();
    Point anywhere();
};
