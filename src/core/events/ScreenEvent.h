#pragma once

#include "event/EventSender.h"
#include "vos/InitObject.h"

#include <string>

/// Changes of the screen, and notices that concern the whole application. They travel on the bus.
struct ScreenEvent {
    /// A wish of any part of the game: another screen, opened with `initObj`.
    static constexpr EventType<ScreenEvent> CHANGE_SCREEN{"changeScreen"};
    static constexpr EventType<ScreenEvent> LOAD_SCREEN{"loadScreen"};   // a change begins
    static constexpr EventType<ScreenEvent> ON_SHOW{"onShow"};           // a screen was shown
    static constexpr EventType<ScreenEvent> SCREEN_READY{"screenReady"}; // right after that
    static constexpr EventType<ScreenEvent> ON_HIDE{"onHide"};           // a screen was hidden
    /// `initObj` is a `NetworkAssetsError`.
    static constexpr EventType<ScreenEvent> NETWORK_ASSETS_ERROR{"networkAssetsError"};
    static constexpr EventType<ScreenEvent> RESIZE{"resize"};
    static constexpr EventType<ScreenEvent> TEXTURES_RESTORED{"textureRestored"};
    static constexpr EventType<ScreenEvent> LOADING_HIDED{"loadingHided"}; // the loading curtain has gone
    static constexpr EventType<ScreenEvent> FORCED_LOADING_SHOW{"forcedLoadingShow"};
    static constexpr EventType<ScreenEvent> FORCED_LOADING_HIDE{"forcedLoadingHide"};
    static constexpr EventType<ScreenEvent> FIRST_LEVEL_ASSETS_LOADED{"firstLevelAssetsLoaded"};
    static constexpr EventType<ScreenEvent> NETWORK_STATUS_CHANGED{"networkStatusChanged"};

    std::string screenName;
    InitObject initObj;
};
