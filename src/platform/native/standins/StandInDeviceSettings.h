#pragma once

#include "native/DeviceSettings.h"

/// A desk has a pointer, and neither bars nor a mute switch.
class StandInDeviceSettings final : public DeviceSettings {
public:
    void useWholeScreen() override {}
    void hideStatusBar() override {}
    void takeBackKey() override {}
    void mixWithOtherSounds() override {}
    void showPointer(bool isShown) override;
    void resetPointer() override;
};
