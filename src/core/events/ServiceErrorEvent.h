#pragma once

#include "event/EventSender.h"

#include <functional>
#include <string>

/// Sent on the event bus when a batch of queued server calls has succeeded or finally failed.
struct ServiceErrorEvent {
    static constexpr EventType<ServiceErrorEvent> SERVICE_CALL_RETRY_FAILURE{"serviceCallRetryFailure"};

    std::string pType;                   // "close" after a success, "smartError" when all retries have failed
    std::string lKey = {};               // the key of the error message for the player
    std::function<void()> callBack = {}; // sends the batch again
    bool isUnknownPlayer = false; // the server doesn't know the player, for example after the account was deleted
};
