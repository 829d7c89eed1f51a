/*
 * Splits a stretch of game time at random moments and disturbs the game at each of them. The
 * countdown to the next interruption is kept between calls, so many short calls are interrupted as
 * often as one long call. The same seed repeats the same sequence for the same calls.
 */
#include "Interruptions.h"

#include "DeviceRotation.h"

// The distribution takes a rate, so an average of 2 seconds becomes 0.5. The first countdown is
// drawn from the two members initialized before it, so their order matters.
Interruptions::Interruptions(std::function<void(double)> play, unsigned seed, double between)
    : _play(std::move(play)), _random(seed), _interval(1 / between), _secondsToInterruption(_interval(_random))
{
}

void Interruptions::play(double seconds)
{
    // With 1.5 s left, a call for 4 s plays 1.5, interrupts, and has 2.5 to go. If the next draw
    // is 3, it plays those 2.5 and keeps 0.5.
    while (_secondsToInterruption < seconds) {
        _play(_secondsToInterruption);
        seconds -= _secondsToInterruption;
        interrupt();
        _secondsToInterruption = _interval(_random);
        _log += "after " + std::to_string(_secondsToInterruption) + " s ";
    }
    _play(seconds);
    _secondsToInterruption -= seconds;
}

void Interruptions::interrupt()
{
    constexpr size_t MAX_LOG_LENGTH = 1000;
    constexpr int HOUR = 3600;
    switch (std::uniform_int_distribution(0, 5)(_random)) {
    case 0:
        _log += "hours, ";
        goToBackground(std::uniform_int_distribution(1, 30)(_random) * HOUR);
        break;
    case 1: // long enough for the game to load the player record again
        _log += "half a minute, ";
        goToBackground(40);
        break;
    case 2:
        _log += "away, ";
        goToBackground(0);
        break;
    case 3:
        _log += "turn, ";
        DeviceRotation::rotate(DeviceRotation::WHILE_GAME_IS_OPEN);
        break;
    case 4:
        _log += "turn before the return, ";
        DeviceRotation::rotate(DeviceRotation::BEFORE_RETURN_TO_GAME);
        break;
    default:
        _log += "turn after the return, ";
        DeviceRotation::rotate(DeviceRotation::AFTER_RETURN_TO_GAME);
    }
    if (_log.size() > MAX_LOG_LENGTH)
        _log.erase(0, _log.size() - MAX_LOG_LENGTH);
}

/// Sends the game to the background for so many seconds. With 0 it stays there for half a second of game time.
void Interruptions::goToBackground(int seconds)
{
    Application::current().deactivate();
    Clock::current().advance(seconds);
    // Calls the function directly, so no further interruption can start while the game is in the
    // background.
    _play(seconds > 0 ? 0 : 0.5);
    Application::current().activate();
}
