#pragma once

#include "event/EventSender.h"

class Panel;

/// Sent while a pop-up panel is created, opened and closed.
struct PanelEvent {
    // Sent by the panel. These events bubble up to the event bus.
    static constexpr EventType<PanelEvent> ON_CREATE{"onPanelCreate"};
    static constexpr EventType<PanelEvent> ON_CONTENT_READY{"onContentReady"};
    static constexpr EventType<PanelEvent> ON_CLOSE{"onPanelClose"}; // `close` was called; the panel is still open

    // Sent by the panel. These events don't bubble, and `panel` is null.
    static constexpr EventType<PanelEvent> ON_OPEN_TRANSITION_START{"onOpenTransitionStart"};
    static constexpr EventType<PanelEvent> ON_OPEN_TRANSITION_COMPLETE{"onOpenTransitionComplete"};
    static constexpr EventType<PanelEvent> ON_CLOSE_TRANSITION_START{"onCloseTransitionStart"};

    // Sent on the event bus by `PopUpManager`.
    static constexpr EventType<PanelEvent> PANEL_OPENED{"panelOpened"};
    static constexpr EventType<PanelEvent> PANEL_CLOSED{"panelClosed"};

    Panel* panel = nullptr;
};
