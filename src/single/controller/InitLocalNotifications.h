#pragma once

/// Prepares notifications that the game itself schedules on the device.
struct InitLocalNotifications {
    static void Execute();
};
