#pragma once

/// The energy that some live events ask for instead of lives.
class EnergyModel {
public:
    /// The present event costs lives, as the other levels do.
    static bool useRegularLives() { return true; }
};
