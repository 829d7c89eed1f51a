#pragma once

#include "event/EventSender.h"

/// Sent when the number of the player's lives has changed, and every second while lives refill.
struct LifeEvent {
    static constexpr EventType<LifeEvent> LIVES_CHANGE{"livesChange"};
    static constexpr EventType<LifeEvent> LIVES_TICK{"livesTick"};
};
