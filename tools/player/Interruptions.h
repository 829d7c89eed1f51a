#pragma once

#include <functional>
#include <random>
#include <string>

/// Lets time pass in the game and interrupts it at random moments: the device is rotated, or the game goes to the
/// background for a moment or for hours.
class Interruptions {
public:
    /// `play` lets time pass. `between` is the average time between two interruptions, in seconds.
    Interruptions(std::function<void(double)> play, unsigned seed, double between = 2);

    void play(double seconds);
    /// The latest interruptions with the times between them, for error messages.
    const std::string& story() const { return _story; }

private:
    const std::function<void(double)> _play;
    std::mt19937 _random;
    std::exponential_distribution<double> _pause;
    double _wait; // seconds until the next interruption
    std::string _story;

    void interrupt();
    void beAway(int seconds);
};
