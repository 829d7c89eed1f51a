/*
 * Names the notification channel, then asks for permission and passes on the callback that
 * registers for notifications; a device without support gets only a log line.
 */
#include "controller/InitLocalNotifications.h"

#include "controller/NotificationPermission.h"
#include "utils/LogUtil.h"

void InitLocalNotifications::Execute()
{
    LocalNotifications& service = LocalNotifications::current();
    if (!service.isSupported())
        return LogUtil::log("Notifications are not supported");
    service.setUp({.id = "Mahjong Kelmara", .name = "Mahjong Kelmara Channel"});
    NotificationPermission::request(service, [&service] { service.registerForNotifications(); });
}
