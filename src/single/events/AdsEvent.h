#pragma once

#include "event/EventSender.h"

/// What the adverts tell the rest of the game.
struct AdsEvent {
    static constexpr EventType<AdsEvent> UPDATE_HELPERS{"adsUpdateHelpers"};
    static constexpr EventType<AdsEvent> UN_PAUSE{"adsUnPause"};
    static constexpr EventType<AdsEvent> UPDATE_ADS_READY{"adsReady"};
    static constexpr EventType<AdsEvent> UPDATE_CHEST_BUTTON{"adsUpdateChestBtn"};
};
