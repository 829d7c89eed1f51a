#pragma once

#include "base/Current.h"
#include "codec/Value.h"
#include "event/EventSender.h"

#include <string>

/// The common part of local and push notifications, including the player's permission.
class Notifications : public EventSender {
public:
    enum class Authorisation { NOT_DETERMINED, DENIED, AUTHORISED, OTHER };

    struct Event {
        static constexpr EventType<Event> AUTHORISATION_CHANGED{"authorisationChanged"};
        static constexpr EventType<Event> NOTIFICATION_RECEIVED{"received"};
        static constexpr EventType<Event> NOTIFICATION_TAPPED{"selected"}; // the player has tapped the notification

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
    /// Asks the player for permission. `AUTHORISATION_CHANGED` is sent after the answer.
    virtual void requestAuthorisation() = 0;
    virtual void registerForNotifications() = 0;
};

/// Notifications that the game schedules on the device.
class LocalNotifications : public Notifications, public Current<LocalNotifications> {
public:
    struct Notification {
        int id = 0;
        std::string summary; // short text for the list of notifications
        std::string title;
        std::string body;
        int64_t delay = 0; // seconds from now
    };

    /// Replaces a scheduled notification with the same id.
    virtual void schedule(const Notification& notification) = 0;
    virtual void cancel(int id) = 0;
};

/// Notifications that are sent by an external service.
class PushNotifications : public Notifications, public Current<PushNotifications> {
public:
    virtual bool supportsProvider(const std::string& provider) const = 0;
    virtual void setProvider(const std::string& provider, const std::string& applicationId) = 0;
    virtual bool canSendTags() const = 0;
    /// Sends properties of the player, by which the service can select the recipients of a notification.
    virtual void sendTags(const Value& tags) = 0;
};
