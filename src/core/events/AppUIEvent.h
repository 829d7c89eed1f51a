#pragma once

#include "event/EventSender.h"

/// Sent on the event bus when the player presses the device's back key.
struct AppUIEvent {
    static constexpr EventType<AppUIEvent> PRESS_BACK_BUTTON{"PRESS_BACK_BUTTON"};
    /// The back key was pressed while no panel was open, so the current screen should be left.
    static constexpr EventType<AppUIEvent> LEAVE_SCREEN{"leaveScreen"};
};
