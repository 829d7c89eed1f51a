#pragma once

#include "base/Current.h"

/// Live events, each with levels of its own.
class LiveOpsModel : public Current<LiveOpsModel> {
public:
    /// A level of an event is being played.
    static bool isActive() { return exists() && current()._isActive; }

private:
    bool _isActive = false;
};
