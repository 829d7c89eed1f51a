#pragma once

#include "display/Geometry.h"
#include "event/EventSender.h"

/// Events of the merchant on the map and of his parcels.
struct MerchantEvent {
    /// Sets `pos`, `size`, `index`.
    static constexpr EventType<MerchantEvent> REWARD_ANIMATION_POS{"REWARD_ANIMATION_POS"};
    static constexpr EventType<MerchantEvent> REWARD_ANIMATION{"REWARD_ANIMATION"}; // sets `levelNo`
    static constexpr EventType<MerchantEvent> SHOW_GIFT_ANIM{"SHOW_GIFT_ANIM"};
    static constexpr EventType<MerchantEvent> ACCEPT_MERCHANT{"ACCEPT_MERCHANT"};
    static constexpr EventType<MerchantEvent> FAIL_MERCHANT{"FAIL_MERCHANT"};

    Point pos = {}, size = {}; // of the parcel, on the display stage
    int index = 0;
    int levelNo = 0;
};
