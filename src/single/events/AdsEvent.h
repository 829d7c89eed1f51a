#pragma once

#include "event/EventSender.h"

/// Sent by the models that show ads.
struct AdsEvent {
    static constexpr EventType<AdsEvent> UPDATE_HELPERS{"adsUpdateHelpers"};
    static constexpr EventType<AdsEvent> UN_PAUSE{"adsUnPause"}; // an ad has ended, or there was none
    /// An ad has become available or is no longer available, so views may have to show or hide the offer.
    static constexpr EventType<AdsEvent> UPDATE_ADS_READY{"adsReady"};
    static constexpr EventType<AdsEvent> UPDATE_CHEST_BUTTON{"adsUpdateChestBtn"};
};
