#pragma once

#include "base/Current.h"
#include "model/vos/UserVO.h"

/// The road that goes on for ever behind the last level, in sets of known levels.
class EndGameLoopModel : public Current<EndGameLoopModel> {
public:
    /// A level of a set is being played.
    static bool isSetStarted() { return exists() && current()._isSetStarted; }
    int currentLevel() const { return 1; } // within its set
    /// Of the points for each star.
    static double scoreRequireMultiplier() { return 1; }
    bool showFlowerTime() const { return false; }
    void startGame(int /*levelNo*/) {}
    void endGame(int /*levelNo*/, const std::string& /*ending*/, int /*score*/) {}
    static void setSetStarted(bool isStarted)
    {
        if (exists())
            current()._isSetStarted = isStarted;
    }
    /// How the player did at that level.
    AttemptVO attempt() const { return {}; }

private:
    bool _isSetStarted = false;
};
