#pragma once

#include "event/EventSender.h"

#include <string>

/// Events of boosters. Their names are "bomb", "lamp", "shuffle", "magnifyingGlass", "clock", "extraTime",
/// "extraTimeReshuffle" and "undo".
struct HelperEvent {
    static constexpr EventType<HelperEvent> HELPERS_DATA_CHANGE{"helpersDataChange"};
    static constexpr EventType<HelperEvent> MESSAGES_CHANGE{"messagesChange"};
    static constexpr EventType<HelperEvent> ACTIVATE_HELPER{"activateHelper"}; // sets `helper`
    static constexpr EventType<HelperEvent> USE_HELPER{"useHelper"};
    static constexpr EventType<HelperEvent> HELPER_STARTED{"helperBegins"}; // sets `helper`; the board applies it now
    /// Sets `helper`. The booster would have no effect on the board now.
    static constexpr EventType<HelperEvent> HELPER_REFUSED{"helperRefused"};
    static constexpr EventType<HelperEvent> HELPER_USED{"helperUsed"};        // sets `helper`
    static constexpr EventType<HelperEvent> HELPER_IS_USING{"helperIsUsing"}; // sets `helper`, `isUsing`
    static constexpr EventType<HelperEvent> COOLDOWN_TICK{"coolDownTick"};
    static constexpr EventType<HelperEvent> HIDE_CUSTOM_CURSOR{"HIDE_CUSTOM_CURSOR"}; // sets `helper`

    std::string helper = {};
    bool isUsing = false;
};
