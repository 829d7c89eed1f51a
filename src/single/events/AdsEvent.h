#pragma once

#include "event/EventSender.h"

/// Sent by the models that show ads.
struct AdsEvent {
    static constexpr EventType<AdsEvent> UPDATE_HELPERS{"adsUpdateHelpers"};
    static constexpr EventType<AdsEvent> UN_PAUSE{"adsUnPause"};
    static constexpr EventType<AdsEvent> UPDATE_ADS_READY{"adsReady"};
    static constexpr EventType<AdsEvent> UPDATE_CHEST_BUTTON{"adsUpdateChestBtn"};
};
