#pragma once

#include "base/Static.h"
#include "native/DeviceInfo.h"
#include "utils/Fields.h"

#include <string>

/// The kind of device on which the game runs: its system, its size, and whether its display has a notch.
struct DeviceUtil {
    static constexpr const char *PHONE = "phone", *TABLET = "tablet";
    static constexpr const char *IOS_SYSTEM = "iOS", *ANDROID_SYSTEM = "Android";
    static constexpr const char *AMAZON_SYSTEM = "Amazon", *FACEBOOK_SYSTEM = "FB", *OTHER_SYSTEM = "OtherOS";
    static constexpr const char* IPHONE_X = "iPhone X"; // `getIPhoneModel` returns this for every phone with a notch
    static constexpr double PHONE_DIAGONAL_THRESHOLD_INCHES = 6;
    // How much lower views are on a display with a notch, in units of the stage: X for bars and texts at the top, Y for
    // the board or the logo below them.
    static constexpr double IPHONE_X_OFFSET = 54, IPHONE_Y_OFFSET_N = 58;

    inline static Static<bool> IS_AMAZON{false};

    /// "iOS" or "Android".
    static std::string getPlatform();
    static std::string getMobileDeviceType(double fullScreenWidth, double fullScreenHeight);
    /// Empty if nothing is known about the device.
    static DeviceRecord getMobileDeviceInfo();

    struct PlatformInfo {
        std::string platform, model, brand, manufacturer, os, browser, runtime;
        static void fields(auto&& field)
        {
            field("platform", &PlatformInfo::platform);
            field("model", &PlatformInfo::model);
            field("brand", &PlatformInfo::brand);
            field("manufacturer", &PlatformInfo::manufacturer);
            field("os", &PlatformInfo::os);
            field("browser", &PlatformInfo::browser);
            field("runtime", &PlatformInfo::runtime);
        }
    };
    static PlatformInfo getPlatformInfo();

    /// The name of the iPhone or iPad with this size of display.
    static std::string getIPhoneModel();
    /// Whether the display has the aspect ratio of displays with a notch.
    static bool isNotches();
    /// Whether the model's name is that of a phone with a notch.
    static bool isModelWithNotch();
    /// Returns `offset` if the display has a notch at the top, otherwise 0. In landscape the notch is at a side.
    static double notchOffset(double offset = IPHONE_X_OFFSET);
};
