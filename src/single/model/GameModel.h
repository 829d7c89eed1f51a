#pragma once

#include "base/Current.h"
#include "event/EventSender.h"
#include "model/vos/LevelVO.h"

#include <string>

/// What the player is doing: a level, a story, or looking at the map; and the attempt at that level.
class GameModel : public Current<GameModel> {
public:
    static constexpr const char* END_SUCCESS = "endSuccess"; // how a won level ends

    explicit GameModel(EventSender& dispatcher) : _dispatcher(dispatcher) {}

    std::string mode; // of the level in play: "normal" or "poi"

    /// What the attempt plays for: one task in a level, none in a point of interest.
    AttemptTasks tasks;
    /// Chooses the task by the number of the level's chests that are open, and answers with that number. When none is
    /// named, those count that the player has opened; when he has all, chance decides.
    int setTasksForLevel(int levelNo, int openedChests = -1);
    /// How the symbols of the level's board are to be dealt.
    const LevelVO::Symbols& getDuplicate(const LevelVO& level) const;

    int gameSessionsCounter = 0; // levels begun in this run
    bool wasLevelPassed = false; // the last one had been won before
    int gateUnlockedNo = 0;      // -1 from a level's end until a gate opens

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
    int _stage = 0; // the chests that were open when the attempt's task was chosen

    void setState(State state);
};
