#pragma once

#include "LevelPlayer.h"

#include <random>
#include <vector>

class Button;

/// Somebody who taps at anything: tiles, boosters, whatever is offered. Now and then the telephone rings, the device is
/// turned, or the back key is hit.
class RandomPlayer {
public:
    RandomPlayer(LevelPlayer& player, unsigned seed) : _player(player), _random(seed) {}

    /// Until the level is over, one way or another. False when it never ends.
    bool playLevel(int level);
    /// Those that a finger can reach now.
    static std::vector<Button*> buttons();
    /// From 0 up to the number.
    int choose(int count) { return std::uniform_int_distribution(0, count - 1)(_random); }

private:
    LevelPlayer& _player;
    std::mt19937 _random;

    bool isLucky(double chance) { return std::uniform_real_distribution(0.0, 1.0)(_random) < chance; }
    void step();
    void interrupt();
    void tapAnything();
};
