#pragma once

#include "base/Current.h"
#include "codec/Value.h"
#include "event/EventSender.h"

#include <string>

/// What both kinds of notification share: the player allows them, or not.
class Notifications : public EventSender {
public:
    enum class Authorisation { NOT_DETERMINED, DENIED, AUTHORISED, OTHER };

    struct Event {
        static constexpr EventType<Event> AUTHORISATION_CHANGED{"authorisationChanged"};
        static constexpr EventType<Event> RECEIVED{"received"};
        static constexpr EventType<Event> SELECTED{"selected"}; // the player tapped it

        Value payload = {};
        bool launchedTheGame = false;
    };

    struct Channel {
        std::string id;
        std::string name;
        bool showsWhileActive = true;
    };

    virtual bool isSupported() const = 0;
    virtual void setUp(const Channel& channel) = 0;
    virtual Authorisation authorisation() const = 0;
    /// Asks the player; what they say comes as an event.
    virtual void requestAuthorisation() = 0;
    virtual void registerGame() = 0;
};

/// Notifications that the game plans on the device.
class LocalNotifications : public Notifications, public Current<LocalNotifications> {
public:
    struct Notification {
        int id = 0;
        std::string alert; // what a list of notifications shows first
        std::string title;
        std::string body;
        int64_t delay = 0; // seconds from now
    };

    /// One with the same id takes the place of the old one.
    virtual void schedule(const Notification& notification) = 0;
    virtual void cancel(int id) = 0;
};

/// Notifications that a service sends.
class PushNotifications : public Notifications, public Current<PushNotifications> {
public:
    virtual bool supportsProvider(const std::string& provider) const = 0;
    virtual void setProvider(const std::string& provider, const std::string& applicationId) = 0;
    virtual bool canSendTags() const = 0;
    /// What the service should know of this player, to choose whom it writes to.
    virtual void sendTags(const Value& tags) = 0;
};
