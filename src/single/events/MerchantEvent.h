#pragma once

#include "display/Geometry.h"
#include "event/EventSender.h"

/// Events of the merchant on the map and of his parcels.
struct MerchantEvent {
    /// The map's answer to `REWARD_ANIMATION`: where the parcel lies (`pos`, `size`) and its number (`index`).
    static constexpr EventType<MerchantEvent> REWARD_ANIMATION_POS{"REWARD_ANIMATION_POS"};
    /// The parcel at `levelNo` is being opened in a panel, so the map hides it.
    static constexpr EventType<MerchantEvent> REWARD_ANIMATION{"REWARD_ANIMATION"};
    static constexpr EventType<MerchantEvent> SHOW_GIFT_ANIM{"SHOW_GIFT_ANIM"};
    static constexpr EventType<MerchantEvent> ACCEPT_MERCHANT{"ACCEPT_MERCHANT"};
    static constexpr EventType<MerchantEvent> FAIL_MERCHANT{"FAIL_MERCHANT"};

    Point pos = {}, size = {}; // of the parcel, on the display stage
    int index = 0;
    int levelNo = 0;
};
