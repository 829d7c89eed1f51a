#pragma once

#include "native/Notifications.h"

#include <functional>

/// Asks the player for permission to show notifications, unless that was done before. After a refusal, the first run of
/// the game asks once more.
struct NotificationPermission {
    static void request(Notifications& service, std::function<void()> onAuthorised);
};
