#pragma once

/// Prepares notifications that the game plans on the device.
struct InitLocalNotifications {
    static void Execute();
};
