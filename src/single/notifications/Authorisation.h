#pragma once

#include "native/Notifications.h"

#include <functional>

/// Asks the player, when nobody has yet, whether the game may write; once more on a first run after a refusal.
struct Authorisation {
    static void check(Notifications& service, std::function<void()> onAuthorised);
};
