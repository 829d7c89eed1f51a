#pragma once

#include "event/EventSender.h"

/// Sent when the player's items have changed.
struct ItemsEvent {
    static constexpr EventType<ItemsEvent> ITEMS_DATA_CHANGE{"itemsDataChange"};
};
