#pragma once

#include "event/EventSender.h"

/// Sent every second until the next free spin of the daily bonus.
struct DailyBonusEvent {
    static constexpr EventType<DailyBonusEvent> CURRENT_TIME_UPDATE{"updateCurrentTime"};
};
