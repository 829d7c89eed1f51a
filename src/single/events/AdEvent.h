#pragma once

#include "codec/Value.h"
#include "event/EventSender.h"

#include <string>

/// An occasion for an advert.
struct AdEvent {
    static constexpr EventType<AdEvent> TRIGGER_AD{"triggerAd"};

    std::string trigger = {};
    Value param = {}; // one of those that the server may have planned
};
