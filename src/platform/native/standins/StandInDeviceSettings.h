#pragma once

#include "native/DeviceSettings.h"

/// Only supports the mouse pointer, since a desktop has neither system bars nor a mute switch.
class StandInDeviceSettings final : public DeviceSettings {
public:
    void useFullScreen() override {}
    void hideStatusBar() override {}
    void captureBackKey() override {}
    void mixWithOtherSounds() override {}
    void showPointer(bool isShown) override;
    void resetPointer() override;
};
