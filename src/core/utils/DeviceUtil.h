#pragma once

#include "base/Static.h"
#include "native/DeviceInfo.h"
#include "utils/Fields.h"

#include <string>

/// What the game has to know of the device it runs on: whose it is, how large, whether its screen has a notch.
struct DeviceUtil {
    static constexpr const char *PHONE = "phone", *TABLET = "tablet";
    static constexpr const char *IOS_SYSTEM = "iOS", *ANDROID_SYSTEM = "Android";
    static constexpr const char *AMAZON_SYSTEM = "Amazon", *FACEBOOK_SYSTEM = "FB", *OTHER_SYSTEM = "OtherOS";
    static constexpr const char* IPHONE_X = "iPhone X"; // the label of every phone with a notch
    static constexpr double PHONE_DIAGONAL_THRESHOLD_INCHES = 6;
    // How far below the edge of a screen with a notch things begin, in units of the stage: bars and words, and what
    // lies below them, the board or the logo.
    static constexpr double IPHONE_X_OFFSET = 54, IPHONE_Y_OFFSET_N = 58;

    inline static Static<bool> IS_AMAZON{false};

    /// "iOS" or "Android".
    static std::string getPlatform();
    static std::string getMobileDeviceType(double fullScreenWidth, double fullScreenHeight);
    /// Empty when the device tells nothing of itself.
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

    /// A label by the size of the screen.
    static std::string getIPhoneModel();
    /// By the form of the screen, and by the model's name.
    static bool isNotches();
    static bool isModelWithNotch();
    /// `offset` on a screen with a notch that is held upright, else 0: held wide, it has the notch at a side.
    static double belowNotch(double offset = IPHONE_X_OFFSET);
};
