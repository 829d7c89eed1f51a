#pragma once

#include "event/EventSender.h"

/// Events of the slot machine that gives the daily bonus.
struct SlotsEvent {
    static constexpr EventType<SlotsEvent> SPIN_STARTED{"spinStarted"};
    /// The server has sent the reward, and the reels can stop.
    static constexpr EventType<SlotsEvent> SPIN_REWARD_RECEIVED{"spinAnswered"};
    static constexpr EventType<SlotsEvent> SPIN_ENDED{"spinEnded"};
    static constexpr EventType<SlotsEvent> DAILY_BONUS_CLOSED{"dailyBonusClosed"};
};
