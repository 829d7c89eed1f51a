#pragma once

#include "utils/Fields.h"

#include <string>

/// One benefit of a subscription.
struct SubscriptionAwardVO {
    // Their ids.
    static constexpr int COINS = 1, LIVES = 2; // each day
    static constexpr int WIN_COINS = 3;        // so many times the coins of a won level
    static constexpr int LAMP = 4;             // as often as the player likes

    int id = 0;
    std::string name; // of its picture
    bool enabled = false;
    std::string description; // the key of its text
    int quantity = 0;

    static void fields(auto&& field)
    {
        field("id", &SubscriptionAwardVO::id);
        field("name", &SubscriptionAwardVO::name);
        field("enabled", &SubscriptionAwardVO::enabled);
        field("description", &SubscriptionAwardVO::description);
        field("quantity", &SubscriptionAwardVO::quantity);
    }
};
