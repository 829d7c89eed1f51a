#pragma once

#include "event/EventSender.h"

#include <string>

/// Boosters: "bomb", "lamp", "shuffle", "magnifyingGlass", "clock", "extraTime", "extraTimeReshuffle", "undo".
struct HelperEvent {
    static constexpr EventType<HelperEvent> HELPERS_DATA_CHANGE{"helpersDataChange"};
    static constexpr EventType<HelperEvent> MESSAGES_CHANGE{"messagesChange"};
    static constexpr EventType<HelperEvent> ACTIVATE_HELPER{"activateHelper"}; // helper
    static constexpr EventType<HelperEvent> USE_HELPER{"useHelper"};
    static constexpr EventType<HelperEvent> HELPER_BEGINS{"helperBegins"};   // helper; the board does its work
    static constexpr EventType<HelperEvent> HELPER_REFUSED{"helperRefused"}; // helper; the board can do nothing with it
    static constexpr EventType<HelperEvent> HELPER_USED{"helperUsed"};       // helper
    static constexpr EventType<HelperEvent> HELPER_IS_USING{"helperIsUsing"}; // helper, isUsing
    static constexpr EventType<HelperEvent> COOLDOWN_TICK{"coolDownTick"};
    static constexpr EventType<HelperEvent> HIDE_CUSTOM_CURSOR{"HIDE_CUSTOM_CURSOR"}; // helper

    std::string helper = {};
    bool isUsing = false;
};
