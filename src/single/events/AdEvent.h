#pragma once

#include "event/EventSender.h"
#include "vos/InitObject.h"

#include <string>

/// An occasion for an advert.
struct AdEvent {
    static constexpr EventType<AdEvent> TRIGGER_AD{"triggerAd"};

    std::string trigger = {};
    InitObject param = {};
};
