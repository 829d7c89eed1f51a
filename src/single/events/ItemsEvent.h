/*
 * Signals that item data changed, without telling which item.
 */
#pragma once

#include "event/EventSender.h"

struct ItemsEvent {
    static constexpr EventType<ItemsEvent> ITEMS_DATA_CHANGE{"itemsDataChange"};
};
