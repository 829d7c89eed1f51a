#pragma once

#include "LevelPlayer.h"

#include <deque>
#include <random>
#include <string>
#include <vector>

class Button;
class DisplayObject;

/// Taps on random things: tiles, boosters, the map, buttons; also twice, with two fingers, or for a long time.
/// Sometimes waits, arms a bomb, rotates the device, presses the back key or sends the game to the background.
/// Purchases and ads randomly succeed, are cancelled or are not available.
class RandomPlayer {
public:
    RandomPlayer(LevelPlayer& player, unsigned seed) : _player(player), _random(seed) {}

    /// Plays until the level is over. Returns a description of the first fault, or "".
    std::string playLevel(int level);
    /// Does one random action on any screen.
    void step();
    void tapAnything();
    void rotateDevice();

    /// Returns all enabled buttons that can be tapped now.
    static std::vector<Button*> tappableButtons();
    /// Returns all buttons and map elements that can be tapped now.
    static std::vector<const DisplayObject*> tappableViews();
    /// Returns the button with this name or label, or null if there is none that can be tapped.
    static Button* findButton(const std::string& name);
    /// Returns a random number from 0 to `count - 1`.
    int randomBelow(int count) { return std::uniform_int_distribution(0, count - 1)(_random); }
    bool randomBool(double chance) { return std::uniform_real_distribution(0.0, 1.0)(_random) < chance; }

    /// Adds an entry to the list of actions. Tests can add notes of their own.
    void addNote(std::string what);
    /// The latest actions, for error messages.
    std::string log() const;

private:
    LevelPlayer& _player;
    std::mt19937 _random;
    std::deque<std::string> _log;
    int _failedTaps = 0; // taps on pairs that were not removed

    void interruptApp();
    void interruptLevel();
    void pauseTapping();
    void changeStoreAndAdOutcomes();
    void takePair();
    void throwBomb();
    void touch(Point place);
    void drag();
    Point randomPosition();
};
