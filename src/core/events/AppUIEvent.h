#pragma once

#include "event/EventSender.h"

/// What the player does to the device rather than to the game. Sent on the bus.
struct AppUIEvent {
    static constexpr EventType<AppUIEvent> PRESS_BACK_BUTTON{"PRESS_BACK_BUTTON"};
};
