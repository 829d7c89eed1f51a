#pragma once

#include "base/Current.h"
#include "event/EventSender.h"

/// Tells whether the device has a network connection.
class Reachability : public EventSender, public Current<Reachability> {
public:
    struct Event {
        static constexpr EventType<Event> CHANGE{"change"};
    };

    virtual bool isSupported() const = 0;
    virtual bool isReachable() const = 0;
};
