#pragma once

#include "event/EventSender.h"

/// Another second of waiting for the next gift of the subscription.
struct SubscriptionEvent {
    static constexpr EventType<SubscriptionEvent> CURRENT_TIME_UPDATE{"updateSubscriptionTime"};
};
