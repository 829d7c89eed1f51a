#pragma once

#include "event/EventSender.h"

/// Sent when the player has chosen something in the settings, so that they close.
struct SettingsEvent {
    static constexpr EventType<SettingsEvent> CLOSE_SETTINGS{"select"};
};
