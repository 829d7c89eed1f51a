#pragma once

#include "event/EventSender.h"

/// The player's items.
struct ItemsEvent {
    static constexpr EventType<ItemsEvent> ITEMS_DATA_CHANGE{"itemsDataChange"};
};
