#pragma once

#include "base/Current.h"

#include <random>

/// The one source of chance in the game. A test seeds it and sees the same game each time.
class Random : public Current<Random> {
public:
    /// Differs with each run.
    Random() : Random((uint64_t{std::random_device{}()} << 32) | std::random_device{}()) {}
    explicit Random(uint64_t seed) : _generator(seed) {}

    void seed(uint64_t seed) { _generator.seed(seed); }
    /// Evenly spread over [0, 1).
    double next() { return static_cast<double>(_generator() >> 11) * 0x1p-53; }

private:
    std::mt19937_64 _generator;
};
