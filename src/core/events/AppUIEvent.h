#pragma once

#include "event/EventSender.h"

/// What the player does to the device rather than to the game. Sent on the bus.
struct AppUIEvent {
    static constexpr EventType<AppUIEvent> PRESS_BACK_BUTTON{"PRESS_BACK_BUTTON"};
    /// The same while no panel is seen: it is meant for the screen.
    static constexpr EventType<AppUIEvent> LEAVE_SCREEN{"leaveScreen"};
};
