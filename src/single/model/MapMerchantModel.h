#pragma once

#include "base/Current.h"

/// The merchant who now and then stands on the map and rewards the next new levels.
class MapMerchantModel : public Current<MapMerchantModel> {
public:
    /// His levels fit before the end of the road.
    bool farFromTheEndLevel() const { return false; }
    /// The player has joined his event.
    void startMerchant() {}
    bool shouldShowStartPanel() const { return false; }
    /// His last box is still to be opened.
    bool waitingReward() const { return false; }
    /// How many of his levels are won.
    int currentStep() const { return 0; }

    void startGame(int /*levelNo*/) {}
    void endGame(int /*levelNo*/, bool /*isWon*/, bool /*wasClose*/) {}
};
