#pragma once

#include "base/Current.h"
#include "event/EventSender.h"

#include <string>

/// Sign-in with the account that the player has for the device itself, such as an Apple account on an iPhone.
class DeviceSignIn : public EventSender, public Current<DeviceSignIn> {
public:
    struct Event {
        static constexpr EventType<Event> SIGNED_IN{"signedIn"};
        static constexpr EventType<Event> FAILED{"failed"};
        static constexpr EventType<Event> SIGN_IN_REVOKED{"revoked"};

        std::string user = {}; // the account's id
        int errorCode = 0;
        std::string errorText = {};
    };

    virtual bool isSupported() const = 0;
    virtual void signIn() = 0;
};
