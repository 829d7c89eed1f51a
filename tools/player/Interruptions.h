#pragma once

#include <functional>
#include <random>
#include <string>

/// What happens to a device while somebody plays on it: it is turned, put away for a moment, or forgotten for hours.
/// Whoever lets time pass by `play` may find that at any moment.
class Interruptions {
public:
    /// About so many seconds lie between two of them. The function lets time pass.
    Interruptions(std::function<void(double)> play, unsigned seed, double between = 2);

    void play(double seconds);
    /// The last ones, and how long after each other they came.
    const std::string& story() const { return _story; }

private:
    const std::function<void(double)> _play;
    std::mt19937 _random;
    std::exponential_distribution<double> _pause;
    double _wait; // until the next one
    std::string _story;

    void interrupt();
    void beAway(int seconds);
};
