#pragma once

#include "base/Current.h"

/// Settings of the device that concern the game's window, keys and sound. Devices ignore those that they don't have.
class DeviceSettings : public Current<DeviceSettings> {
public:
    virtual ~DeviceSettings() = default;

    /// Uses the whole screen except the notch. The system's bars only appear when the player swipes from the edge.
    virtual void useFullScreen() = 0;
    virtual void hideStatusBar() = 0;
    /// The back key is passed to the game instead of closing it.
    virtual void captureBackKey() = 0;
    /// The game's sounds don't interrupt music of other programs and respect the device's mute switch.
    virtual void mixWithOtherSounds() = 0;

    virtual void showPointer(bool isShown) = 0;
    /// Restores the system's normal mouse pointer.
    virtual void resetPointer() = 0;
};
