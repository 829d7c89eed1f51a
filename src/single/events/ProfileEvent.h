#pragma once

#include "event/EventSender.h"

/// Another second of a running sale.
struct ProfileEvent {
    static constexpr EventType<ProfileEvent> SALE_COOLDOWN_TICK{"saleCooldownTick"};
    static constexpr EventType<ProfileEvent> PROGRESSIVE_SALE_COOLDOWN_TICK{"progressiveSaleCoolDownTick"};

    int cooldown = 0; // seconds left
};
