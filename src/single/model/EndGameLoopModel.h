#pragma once

#include "base/Current.h"
#include "model/vos/UserVO.h"

/// The road that goes on for ever behind the last level, in sets of known levels.
class EndGameLoopModel : public Current<EndGameLoopModel> {
public:
    /// A level of a set is being played.
    static bool isSetStarted() { return exists() && current()._isSetStarted; }
    /// How the player did at that level.
    AttemptVO attempt() const { return {}; }

private:
    bool _isSetStarted = false;
};
