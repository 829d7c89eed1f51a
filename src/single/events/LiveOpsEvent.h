#pragma once

#include "event/EventSender.h"

/// Events about live events (levels that are offered for a limited time) and the energy that their levels cost.
/// `UPDATE_TIME` and `ENERGY_TICK` are sent every second while a time runs. `CHECK_NEW_EVENTS` asks `LiveOpsCalendar`
/// to end events whose time has run out and to join new ones. The others tell that something has changed.
struct LiveOpsEvent {
    static constexpr EventType<LiveOpsEvent> UPDATE_TIME{"liveOpsUpdateTime"};
    static constexpr EventType<LiveOpsEvent> EVENT_FINISHED{"liveOpsEventFinished"};
    static constexpr EventType<LiveOpsEvent> EVENTS_LOADED{"liveOpsEventsLoaded"};
    static constexpr EventType<LiveOpsEvent> PICTURES_LOADED{"liveOpsPicturesLoaded"};
    static constexpr EventType<LiveOpsEvent> ENERGY_CHANGE{"liveOpsEnergyChange"};
    static constexpr EventType<LiveOpsEvent> ENERGY_TICK{"liveOpsEnergyTick"};
    static constexpr EventType<LiveOpsEvent> CHECK_NEW_EVENTS{"liveOpsCheckNewEvents"};
};
