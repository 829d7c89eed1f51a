#pragma once

#include "base/Static.h"

#include <cmath>
#include <cstdint>
#include <optional>
#include <utility>
#include <vector>

/// A random number generator with a seed (Park and Miller's). The same seed gives the same numbers on every device.
/// Used for generated levels and for live events.
class Rndm {
public:
    explicit Rndm(uint32_t seed = 1) : _seed(seed), _currentSeed(seed) {}

    /// A shared generator. Set its seed immediately before you use it, since others use it as well.
    static Rndm& instance() { return _instance.change(); }

    uint32_t seed() const { return _seed; }
    void setSeed(uint32_t seed) { _seed = _currentSeed = seed; }
    uint32_t currentSeed() const { return _currentSeed; }
    /// Starts again with the first number of the seed.
    void reset() { _currentSeed = _seed; }

    /// Returns a number above 0 and below 1.
    double random()
    {
        _currentSeed = static_cast<uint32_t>(uint64_t{_currentSeed} * 16807 % 2147483647);
        return _currentSeed / 2147483647.0 + 2.33e-10;
    }
    double real(double min, double max) { return random() * (max - min) + min; }
    bool boolean(double chance = 0.5) { return random() < chance; }
    int sign(double chance = 0.5) { return boolean(chance) ? 1 : -1; }
    int bit(double chance = 0.5) { return boolean(chance) ? 1 : 0; }
    /// Returns an integer from `min` to `max` - 1.
    int integer(int min, int max) { return static_cast<int>(std::floor(real(min, max))); }
    int integer(int count) { return integer(0, count); }

    /// Uses one random number for each element, so that lists of the same length leave the generator in the same state.
    template <class T>
    void shuffle(std::vector<T>& list)
    {
        for (size_t i = 0; i < list.size(); ++i)
            std::swap(list[i], list[index(list.size())]);
    }
    /// Returns a random element, or nothing if the list is empty. Uses one random number in both cases.
    template <class T>
    std::optional<T> item(const std::vector<T>& list)
    {
        const size_t place = index(list.size());
        return list.empty() ? std::nullopt : std::optional<T>(list[place]);
    }

private:
    static Static<Rndm> _instance;
    uint32_t _seed;
    uint32_t _currentSeed;

    size_t index(size_t count) { return static_cast<size_t>(static_cast<double>(count) * random()); }
};

inline Static<Rndm> Rndm::_instance;
