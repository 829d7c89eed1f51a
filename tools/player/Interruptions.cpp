#include "Interruptions.h"

#include "app/Application.h"

Interruptions::Interruptions(std::function<void(double)> play, unsigned seed, double between)
    : _play(std::move(play)), _random(seed), _pause(1 / between), _wait(_pause(_random))
{
}

void Interruptions::play(double seconds)
{
    while (_wait < seconds) {
        _play(_wait);
        seconds -= _wait;
        interrupt();
        _wait = _pause(_random);
        _story += "after " + std::to_string(_wait) + " s ";
    }
    _play(seconds);
    _wait -= seconds;
}

void Interruptions::interrupt()
{
    constexpr size_t LONGEST_STORY = 1000;
    constexpr int HOUR = 3600;
    Window& window = Window::current();
    switch (std::uniform_int_distribution(0, 5)(_random)) {
    case 0:
        _story += "hours, ";
        beAway(std::uniform_int_distribution(1, 30)(_random) * HOUR);
        break;
    case 1: // long enough for the game to load the player record again
        _story += "half a minute, ";
        beAway(40);
        break;
    case 2:
        _story += "away, ";
        beAway(0);
        break;
    default:
        _story += "turn, ";
        window.resize(window.height(), window.width());
    }
    if (_story.size() > LONGEST_STORY)
        _story.erase(0, _story.size() - LONGEST_STORY);
}

/// Sends the game to the background for so many seconds. With 0 it stays there for half a second of game time.
void Interruptions::beAway(int seconds)
{
    Application::current().deactivate();
    Clock::current().advance(seconds);
    _play(seconds > 0 ? 0 : 0.5);
    Application::current().activate();
}
