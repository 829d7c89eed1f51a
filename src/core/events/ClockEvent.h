#pragma once

#include "event/EventSender.h"

/// Sent on the bus by the one clock that all countdowns follow.
struct ClockEvent {
    static constexpr EventType<ClockEvent> SECOND{"second"}; // has passed, or the clock was put right
};
