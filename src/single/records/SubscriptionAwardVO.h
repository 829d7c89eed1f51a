#pragma once

#include "utils/Fields.h"

#include <string>

struct SubscriptionAwardVO {
    // ---- ids of the benefits
    static constexpr int COINS = 1, LIVES = 2; // `quantity` of them each day
    static constexpr int VICTORY_COINS_ID = 3; // multiplies the coins for a victory by `quantity`
    static constexpr int LAMP = 4;             // the lamp booster always shines

    int id = 0;
    std::string name; // name of its picture
    bool enabled = false;
    std::string description; // key of its text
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
