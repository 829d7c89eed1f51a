#pragma once

#include "event/EventSender.h"

/// Events between the game and the program around it. They are sent on the `Window`.
struct NativeStageEvent {
    static constexpr EventType<NativeStageEvent> START_APP{"startApp"}; // the start screen is visible
    static constexpr EventType<NativeStageEvent> EXIT_APP{"exitApp"};
};
