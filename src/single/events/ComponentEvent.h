#pragma once

#include "event/EventSender.h"

/// While a purchase is being made, the sale panel disables the other buy buttons of the store.
struct ComponentEvent {
    static constexpr EventType<ComponentEvent> DISABLE_ALLSALES_BUY_BUTTONS{"DISABLE_ALLSALES_BUY_BUTTONS"};
    static constexpr EventType<ComponentEvent> ENABLE_ALLSALES_BUY_BUTTONS{"ENABLE_ALLSALES_BUY_BUTTONS"};
};
