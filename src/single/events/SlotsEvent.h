#pragma once

#include "event/EventSender.h"

/// The daily bonus's slot machine.
struct SlotsEvent {
    static constexpr EventType<SlotsEvent> SPIN_STARTED{"spinStarted"};
    static constexpr EventType<SlotsEvent> SPIN_ANSWERED{"spinAnswered"}; // by the server; the reels will stop
    static constexpr EventType<SlotsEvent> SPIN_ENDED{"spinEnded"};
    static constexpr EventType<SlotsEvent> DAILY_BONUS_CLOSED{"dailyBonusClosed"};
};
