#pragma once

#include "base/Current.h"

#include <random>

/// The game's random generator. Tests set its seed, so that the game is the same each time.
class Random : public Current<Random> {
public:
    /// Uses a different seed in each run.
    Random() : Random((uint64_t{std::random_device{}()} << 32) | std::random_device{}()) {}
    explicit Random(uint64_t seed) : _generator(seed) {}

    void seed(uint64_t seed) { _generator.seed(seed); }
    /// A random number from 0 to less than 1.
    double next() { return static_cast<double>(_generator() >> 11) * 0x1p-53; }

private:
    std::mt19937_64 _generator;
};
