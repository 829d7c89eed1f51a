#pragma once

#include "base/Current.h"

/// The merchant who now and then stands on the map and rewards the next new levels.
class MapMerchantModel : public Current<MapMerchantModel> {
public:
    void startGame(int /*levelNo*/) {}
    void endGame(int /*levelNo*/, bool /*isWon*/, bool /*wasClose*/) {}
};
