#pragma once

#include "event/EventSender.h"

/// The list of our other games has arrived.
struct CrossPromoEvent {
    static constexpr EventType<CrossPromoEvent> CROSS_PROMO_DATA_LOADED{"crossPromoDataLoaded"};
};
