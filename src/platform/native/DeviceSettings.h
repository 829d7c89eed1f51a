#pragma once

#include "base/Current.h"

/// What the program asks of the device around its window. A device passes over what it does not have.
class DeviceSettings : public Current<DeviceSettings> {
public:
    virtual ~DeviceSettings() = default;

    /// The game has the whole screen, but for a notch, and the system's bars come only when they are called.
    virtual void useWholeScreen() = 0;
    virtual void hideStatusBar() = 0;
    /// The back key comes to the game and does not leave it.
    virtual void takeBackKey() = 0;
    /// The game's sounds mix with the player's own music and obey the device's mute switch.
    virtual void mixWithOtherSounds() = 0;

    virtual void showPointer(bool isShown) = 0;
    /// The pointer is the system's arrow again.
    virtual void resetPointer() = 0;
};
