#pragma once

#include "codec/Value.h"
#include "event/EventSender.h"

#include <string>

/// Sent on occasions on which the server may have planned an ad.
struct AdEvent {
    static constexpr EventType<AdEvent> TRIGGER_AD{"triggerAd"};

    std::string trigger = {};
    Value param = {}; // an additional condition of the trigger, such as the number of levels that were started
};
