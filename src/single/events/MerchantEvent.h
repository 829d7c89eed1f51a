#pragma once

#include "display/Geometry.h"
#include "event/EventSender.h"

/// The merchant of the map and his gift boxes.
struct MerchantEvent {
    static constexpr EventType<MerchantEvent> REWARD_ANIMATION_POS{"REWARD_ANIMATION_POS"}; // pos, size, index
    static constexpr EventType<MerchantEvent> REWARD_ANIMATION{"REWARD_ANIMATION"};         // levelNo
    static constexpr EventType<MerchantEvent> SHOW_GIFT_ANIM{"SHOW_GIFT_ANIM"};
    static constexpr EventType<MerchantEvent> ACCEPT_MERCHANT{"ACCEPT_MERCHANT"};
    static constexpr EventType<MerchantEvent> FAIL_MERCHANT{"FAIL_MERCHANT"};

    Point pos = {}, size = {}; // of the gift box on the stage
    int index = 0;
    int levelNo = 0;
};
