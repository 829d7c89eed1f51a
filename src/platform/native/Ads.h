#pragma once

#include "base/Current.h"
#include "codec/Value.h"
#include "event/EventSender.h"

/// Video ads: rewarded ads, which the player watches for a reward, and interstitial ads between levels.
class Ads : public EventSender, public Current<Ads> {
public:
    enum class Kind { REWARDED, INTERSTITIAL };

    struct Event {
        static constexpr EventType<Event> READY{"ready"};
        static constexpr EventType<Event> FAILED{"failed"};
        static constexpr EventType<Event> AD_SHOWN{"shown"};
        /// The player has earned the reward. May be sent after `AD_DISMISSED`.
        static constexpr EventType<Event> AD_COMPLETED{"completed"};
        static constexpr EventType<Event> AD_DISMISSED{"dismissed"};

        Kind kind = Kind::REWARDED;
        std::string text = {}; // the name of the ad network, or an error message
    };

    virtual bool isSupported() const = 0;
    /// `configuration` contains the ids of the application and its ad placements, and the privacy settings.
    virtual void start(const Value& configuration) = 0;
    virtual void load(Kind kind) = 0;
    virtual bool isReady(Kind kind) const = 0;
    virtual void show(Kind kind) = 0;
};
