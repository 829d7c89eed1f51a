#pragma once

#include "event/EventSender.h"

/// Sent when live events (levels that are offered for a limited time) or the energy that they cost have changed.
struct LiveOpsEvent {
    static constexpr EventType<LiveOpsEvent> UPDATE_TIME{"liveOpsUpdateTime"};
    static constexpr EventType<LiveOpsEvent> EVENT_FINISHED{"liveOpsEventFinished"};
    static constexpr EventType<LiveOpsEvent> EVENTS_LOADED{"liveOpsEventsLoaded"};
    static constexpr EventType<LiveOpsEvent> PICTURES_LOADED{"liveOpsPicturesLoaded"};
    static constexpr EventType<LiveOpsEvent> ENERGY_CHANGE{"liveOpsEnergyChange"};
    static constexpr EventType<LiveOpsEvent> ENERGY_TICK{"liveOpsEnergyTick"};
    static constexpr EventType<LiveOpsEvent> CHECK_NEW_EVENTS{"liveOpsCheckNewEvents"};
};
