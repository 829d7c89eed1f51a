#pragma once

#include "event/EventSender.h"

/// Sent on the event bus by `ServerClock`, so that all countdowns change at the same moment.
struct ClockEvent {
    static constexpr EventType<ClockEvent> SECOND{"second"}; // each second
};
