#pragma once

#include "base/Owner.h"
#include "native/DebugCommands.h"
#include "native/Notifications.h"
#include "time/Timer.h"

#include <map>

/// Simulates notifications; nothing is displayed. The commands `notification` (local notifications) and `push` (push
/// notifications) have these arguments:
///   allow    the player will grant the next request for permission
///   deny     the player will refuse it
///   receive  sends `NOTIFICATION_RECEIVED`, as a scheduled notification does when it is due
///   tap      sends `NOTIFICATION_TAPPED`
template <class Interface>
class StandInNotifications : public Interface, public Owner {
public:
    using Authorisation = Notifications::Authorisation;
    using Event = Notifications::Event;

    explicit StandInNotifications(const std::string& command)
    {
        DebugCommands::current().add(*this, command, "allow|deny|receive|tap", [this](std::string_view what) {
            if (what == "allow" || what == "deny")
                _nextAuthorisation = what == "allow" ? Authorisation::AUTHORISED : Authorisation::DENIED;
            else
                this->send(what == "tap" ? Event::NOTIFICATION_TAPPED : Event::NOTIFICATION_RECEIVED,
                           {.payload = Value::record()});
        });
    }
    bool isSupported() const override { return true; }
    void setUp(const Notifications::Channel&) override {}
    Authorisation authorisation() const override { return _authorisation; }
    void requestAuthorisation() override
    {
        timer(std::chrono::milliseconds(300), [this] {
            _authorisation = _nextAuthorisation;
            this->send(Event::AUTHORISATION_CHANGED);
        });
    }
    void registerForNotifications() override {}

private:
    Authorisation _authorisation = Authorisation::NOT_DETERMINED;
    Authorisation _nextAuthorisation = Authorisation::AUTHORISED;
};

class StandInLocalNotifications final : public StandInNotifications<LocalNotifications> {
public:
    StandInLocalNotifications() : StandInNotifications("notification") {}

    void schedule(const Notification& notification) override
    {
        cancel(notification.id);
        const Value payload =
            Value::record({{"id", notification.id}, {"title", notification.title}, {"body", notification.body}});
        _scheduledTimers[notification.id] = timer(std::chrono::seconds(notification.delay), [this, payload] {
            send(Event::NOTIFICATION_RECEIVED, {.payload = payload});
        });
    }
    void cancel(int id) override { _scheduledTimers[id].stop(); }

private:
    std::map<int, Timer> _scheduledTimers;
};

class StandInPushNotifications final : public StandInNotifications<PushNotifications> {
public:
    StandInPushNotifications() : StandInNotifications("push") {}

    bool supportsProvider(const std::string&) const override { return true; }
    void setProvider(const std::string&, const std::string&) override {}
    bool canSendTags() const override { return true; }
    void sendTags(const Value&) override {}
};
