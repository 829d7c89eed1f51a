/*
 * Declares the event of the gain panel, by whose name `PendingAction` finds it.
 */
#pragma once

#include "events/OpenPanelEvent.h"

#include <string>

struct GainInit {
    std::string texture = {}; // "bars/coin" or "bars/life"
    int amount = 0;
};

namespace OpenPanelEvent {
inline constexpr EventType<OpenPanel<GainInit>> GAIN_PANEL{"gainPanel"};
}
