#pragma once

#include "event/EventSender.h"
#include "vos/InitObject.h"

#include <string>

/// Sent on the event bus when the screen changes, and for some changes that concern the whole application.
struct ScreenEvent {
    /// Send this event to change to the screen `screenName`, which is opened with `initObj`.
    static constexpr EventType<ScreenEvent> CHANGE_SCREEN{"changeScreen"};
    static constexpr EventType<ScreenEvent> LOAD_SCREEN{"loadScreen"};   // a change of screens begins
    static constexpr EventType<ScreenEvent> ON_SHOW{"onShow"};           // the new screen is on the display
    static constexpr EventType<ScreenEvent> SCREEN_READY{"screenReady"}; // all listeners of `ON_SHOW` have run
    static constexpr EventType<ScreenEvent> ON_HIDE{"onHide"};           // the old screen was removed
    /// The assets of a screen could not be loaded. `initObj` is a `NetworkAssetsError`.
    static constexpr EventType<ScreenEvent> NETWORK_ASSETS_ERROR{"networkAssetsError"};
    static constexpr EventType<ScreenEvent> RESIZE{"resize"};
    static constexpr EventType<ScreenEvent> TEXTURES_RESTORED{"textureRestored"};
    static constexpr EventType<ScreenEvent> LOADING_HIDED{"loadingHided"}; // the loading curtain is gone
    // Send these to show and hide the loading curtain without a change of screens.
    static constexpr EventType<ScreenEvent> FORCED_LOADING_SHOW{"forcedLoadingShow"};
    static constexpr EventType<ScreenEvent> FORCED_LOADING_HIDE{"forcedLoadingHide"};
    static constexpr EventType<ScreenEvent> FIRST_LEVEL_ASSETS_LOADED{"firstLevelAssetsLoaded"};
    static constexpr EventType<ScreenEvent> NETWORK_STATUS_CHANGED{"networkStatusChanged"};

    std::string screenName;
    InitObject initObj;
};
