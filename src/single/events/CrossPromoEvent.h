#pragma once

#include "event/EventSender.h"

/// Sent when the list of our other games has been loaded.
struct CrossPromoEvent {
    static constexpr EventType<CrossPromoEvent> CROSS_PROMO_DATA_LOADED{"crossPromoDataLoaded"};
};
