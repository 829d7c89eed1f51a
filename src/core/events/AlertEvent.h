#pragma once

#include "event/EventSender.h"

/// Which button of a generic alert was pressed; sent on the alert, just before it closes.
struct AlertEvent {
    static constexpr EventType<AlertEvent> ON_OK{"onOk"};
    static constexpr EventType<AlertEvent> ON_CANCEL{"onCancel"};
    static constexpr EventType<AlertEvent> ON_YES{"onYes"};
    static constexpr EventType<AlertEvent> ON_NO{"onNo"};
};
