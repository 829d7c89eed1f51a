#pragma once

#include "event/EventSender.h"

/// The player's lives.
struct LifeEvent {
    static constexpr EventType<LifeEvent> LIVES_CHANGE{"livesChange"};
    static constexpr EventType<LifeEvent> LIVES_TICK{"livesTick"};
};
