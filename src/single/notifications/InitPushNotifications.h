#pragma once

/// Prepares notifications that the server sends; they are sent to players by what they have reached.
struct InitPushNotifications {
    static void Execute();
};
