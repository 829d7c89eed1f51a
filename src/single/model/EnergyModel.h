#pragma once

#include "base/Current.h"
#include "codec/Value.h"

/// The energy that some live events ask for instead of lives.
class EnergyModel : public Current<EnergyModel> {
public:
    /// The player has opened this event. Its `lives` is a list of the energy, the slots, the server's time in seconds
    /// at which it was written, and the seconds without end of energy.
    void loadEnergy(int /*eventId*/, const Value& /*lives*/) {}

    /// The present event costs lives, as the other levels do.
    static bool useRegularLives() { return true; }
    int fullEnergy() const { return 0; }

    void removeEnergy() {}
    void addEnergy() {}
    void awardOfflineEnergy(int /*energy*/, int /*unlimitedSeconds*/) {}

    void chargeOpenLevel(int /*levelNo*/) {}
    void dischargeOpenLevel() {}
};
