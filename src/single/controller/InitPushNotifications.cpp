/*
 * Connects the game to its push provider in a fixed order: check for support, choose the provider,
 * name the channel, ask for permission. Either failed check ends the setup with a log line.
 * Listeners and registration wait in the callback given to the permission request, while the tags
 * are sent without waiting for it.
 */
#include "controller/InitPushNotifications.h"

#include "app/Application.h"
#include "codec/Json.h"
#include "controller/NotificationPermission.h"
#include "controller/SetupMap.h"
#include "model/UserModel.h"
#include "services/Context.h"
#include "utils/DeviceUtil.h"
#include "utils/LogUtil.h"

void InitPushNotifications::Execute()
{
    constexpr const char* PROVIDER = "onesignal";
    PushNotifications& service = PushNotifications::current();
    if (!service.isSupported())
        return LogUtil::log("Push notifications are not supported");
    if (!service.supportsProvider(PROVIDER))
        return LogUtil::log(std::string("No push notifications by ") + PROVIDER);
    service.setProvider(PROVIDER, Context::config()["ONE_SIGNAL_APP_ID"].text());
    service.setUp({.id = "Mahjong Kelmara", .name = "Mahjong Kelmara Chanel"});
    NotificationPermission::request(service, [&service] {
        using Event = Notifications::Event;
        // The listeners are added before the registration, so that an event that follows it at
        // once is already logged.
        for (const auto type : {Event::NOTIFICATION_RECEIVED, Event::NOTIFICATION_TAPPED})
            service.addListener<Event>(type, Context::current(), [type](const Event& event) {
                LogUtil::log("Push notification", std::string(type.name),
                             Application::current().isActive() ? "active" : "inactive", event.launchedTheGame,
                             Json::write(event.payload));
            });
        service.registerForNotifications();
    });
    // This stands outside the callback, so the tags do not depend on the player's answer about
    // permission.
    if (service.canSendTags())
        service.sendTags(Value::record({{"isBuyer", *SetupMap::IS_BUYER},
                                        {"maxLevel", UserModel::current().maxCompletedLevel()},
                                        {"platform", DeviceUtil::getPlatform()}}));
}
