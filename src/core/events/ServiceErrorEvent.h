#pragma once

#include "event/EventSender.h"

#include <functional>
#include <string>

/// How a batch of queued calls to the game server ended.
struct ServiceErrorEvent {
    static constexpr EventType<ServiceErrorEvent> SERVICE_CALL_RETRY_FAILURE{"serviceCallRetryFailure"};

    std::string pType;                   // "close": it went through; "smartError": the retries are used up
    std::string lKey = {};               // the text that tells the player
    std::function<void()> callBack = {}; // sends the batch again
    bool isStranger = false;             // the server does not know the player, or no longer
};
