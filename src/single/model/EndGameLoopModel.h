#pragma once

#include "base/Current.h"

/// The road that goes on for ever behind the last level, in sets of known levels.
class EndGameLoopModel : public Current<EndGameLoopModel> {
public:
    /// A level of a set is being played.
    static bool isSetStarted() { return exists() && current()._isSetStarted; }

private:
    bool _isSetStarted = false;
};
