#pragma once

#include "event/EventSender.h"

/// Between the parts of the store.
struct ComponentEvent {
    static constexpr EventType<ComponentEvent> DISABLE_ALLSALES_BUY_BUTTONS{"DISABLE_ALLSALES_BUY_BUTTONS"};
    static constexpr EventType<ComponentEvent> ENABLE_ALLSALES_BUY_BUTTONS{"ENABLE_ALLSALES_BUY_BUTTONS"};
};
