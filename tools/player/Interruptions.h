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
    const std::string& log() const { return _log; }

private:
    const std::function<void(double)> _play;
    std::mt19937 _random;
    std::exponential_distribution<double> _interval;
    double _secondsToInterruption;
    std::string _log;

    void interrupt();
    void goToBackground(int seconds);
};
