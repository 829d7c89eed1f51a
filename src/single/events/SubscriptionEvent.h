#pragma once

#include "event/EventSender.h"

/// Sent every second until the next daily gift of the subscription.
struct SubscriptionEvent {
    static constexpr EventType<SubscriptionEvent> CURRENT_TIME_UPDATE{"updateSubscriptionTime"};
};
