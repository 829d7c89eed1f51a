#pragma once

#include "event/EventSender.h"

/// Another second of waiting for the daily bonus.
struct DailyBonusEvent {
    static constexpr EventType<DailyBonusEvent> CURRENT_TIME_UPDATE{"updateCurrentTime"};
};
