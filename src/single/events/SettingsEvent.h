#pragma once

#include "event/EventSender.h"

/// Asks open settings to close: something else has been chosen.
struct SettingsEvent {
    static constexpr EventType<SettingsEvent> SELECT{"select"};
};
