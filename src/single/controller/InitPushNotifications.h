#pragma once

/// Prepares notifications that a server sends. The tags that the game sends it, such as the player's level, decide
/// which players get one.
struct InitPushNotifications {
    static void Execute();
};
