#pragma once

#include "event/EventSender.h"

/// Sent by a `GenericAlert` when one of its buttons was pressed, just before the alert closes.
struct AlertEvent {
    static constexpr EventType<AlertEvent> ON_OK{"onOk"};
    static constexpr EventType<AlertEvent> ON_CANCEL{"onCancel"};
    static constexpr EventType<AlertEvent> ON_YES{"onYes"};
    static constexpr EventType<AlertEvent> ON_NO{"onNo"};
};
