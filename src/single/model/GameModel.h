#pragma once

#include "base/Current.h"
#include "event/EventSender.h"

#include <string>

/// What the player is doing: a level, a story, or looking at the map.
class GameModel : public Current<GameModel> {
public:
    explicit GameModel(EventSender& dispatcher) : _dispatcher(dispatcher) {}

    std::string mode; // of the level in play: "normal", "poi", "egl" or "liveOp"

    bool gameStarted() const { return _state == State::GAME; }
    bool storyStarted() const { return _state == State::STORY; }
    bool mapStarted() const { return _state == State::MAP; }
    // At most one is true; each change is told to the sounds.
    void setGameStarted(bool isStarted) { setState(isStarted ? State::GAME : State::NONE); }
    void setStoryStarted(bool isStarted) { setState(isStarted ? State::STORY : State::NONE); }
    void setMapStarted(bool isStarted) { setState(isStarted ? State::MAP : State::NONE); }

private:
    enum class State { NONE, GAME, STORY, MAP };

    EventSender& _dispatcher;
    State _state = State::NONE;

    void setState(State state);
};
