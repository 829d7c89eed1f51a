#pragma once

#include "event/EventSender.h"

class Panel;

/// The life of a pop-up panel.
struct PanelEvent {
    // Sent on the panel; they rise to the bus.
    static constexpr EventType<PanelEvent> ON_CREATE{"onPanelCreate"};
    static constexpr EventType<PanelEvent> ON_CONTENT_READY{"onContentReady"};
    static constexpr EventType<PanelEvent> ON_CLOSE{"onPanelClose"}; // the panel asks to be closed

    // Sent on the panel alone, without naming it.
    static constexpr EventType<PanelEvent> ON_OPEN_TRANSITION_START{"onOpenTransitionStart"};
    static constexpr EventType<PanelEvent> ON_OPEN_TRANSITION_COMPLETE{"onOpenTransitionComplete"};
    static constexpr EventType<PanelEvent> ON_CLOSE_TRANSITION_START{"onCloseTransitionStart"};

    // Sent on the bus.
    static constexpr EventType<PanelEvent> PANEL_OPENED{"panelOpened"};
    static constexpr EventType<PanelEvent> PANEL_CLOSED{"panelClosed"};

    Panel* panel = nullptr;
};
