#pragma once

#include "base/Current.h"
#include "codec/Value.h"
#include "event/EventSender.h"

/// Films that players watch for a reward, and those between two levels.
class Ads : public EventSender, public Current<Ads> {
public:
    enum class Kind { REWARDED, INTERSTITIAL };

    struct Event {
        static constexpr EventType<Event> READY{"ready"};
        static constexpr EventType<Event> FAILED{"failed"};
        static constexpr EventType<Event> SHOWN{"shown"};
        static constexpr EventType<Event> COMPLETED{"completed"}; // the reward is earned; may come after DISMISSED
        static constexpr EventType<Event> DISMISSED{"dismissed"};

        Kind kind = Kind::REWARDED;
        std::string text = {}; // the network's name, or what went wrong
    };

    virtual bool isSupported() const = 0;
    /// The application's and the places' ids and the privacy flags.
    virtual void start(const Value& configuration) = 0;
    virtual void load(Kind kind) = 0;
    virtual bool isReady(Kind kind) const = 0;
    virtual void show(Kind kind) = 0;
};
