#pragma once

#include "base/Current.h"

/// What a subscriber enjoys while the subscription runs.
class SubscriptionModel : public Current<SubscriptionModel> {
public:
    /// Of the coins that a won level earns.
    static double coinsMultiplier() { return exists() ? current()._coinsMultiplier : 1; }
    static bool hasUnlimitedLamp() { return exists() && current()._hasUnlimitedLamp; }

private:
    double _coinsMultiplier = 1;
    bool _hasUnlimitedLamp = false;
};
