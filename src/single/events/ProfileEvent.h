#pragma once

#include "event/EventSender.h"

/// Sent every second while a sale is running.
struct ProfileEvent {
    static constexpr EventType<ProfileEvent> SALE_COOLDOWN_TICK{"saleCooldownTick"};
    static constexpr EventType<ProfileEvent> PROGRESSIVE_SALE_COOLDOWN_TICK{"progressiveSaleCoolDownTick"};

    int cooldown = 0; // seconds until the sale ends
};
