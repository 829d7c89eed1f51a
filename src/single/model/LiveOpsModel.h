#pragma once

#include "base/Current.h"
#include "model/vos/UserVO.h"

/// Live events, each with levels of its own.
class LiveOpsModel : public Current<LiveOpsModel> {
public:
    /// A level of an event is being played.
    static bool isActive() { return exists() && current()._isActive; }
    int currentLevelNo() const { return 1; } // as the player sees it
    void startGame(int /*levelNo*/) {}
    void endGame(int /*levelNo*/, const std::string& /*ending*/, int /*score*/) {}
    void startAttempt(bool /*isEasyModeCandidate*/) {}
    /// How the player did at its next level.
    AttemptVO formatAttempt() const { return {}; }

    /// To lose or leave this level would put the player back to the first one of its stage.
    static bool showResetWarning() { return false; }

private:
    bool _isActive = false;
};
