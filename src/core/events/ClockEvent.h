#pragma once

#include "event/EventSender.h"

/// Sent on the event bus by `ServerClock` when a new second begins, so that all countdowns change at the same moment.
struct ClockEvent {
    static constexpr EventType<ClockEvent> SECOND_PASSED{"second"};
};
