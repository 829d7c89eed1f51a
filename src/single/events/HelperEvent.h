#pragma once

#include "event/EventSender.h"

#include <string>

/// Events of boosters. Their names are "bomb", "lamp", "shuffle", "magnifyingGlass", "clock", "extraTime",
/// "extraTimeReshuffle" and "undo".
struct HelperEvent {
    static constexpr EventType<HelperEvent> HELPERS_DATA_CHANGE{"helpersDataChange"};
    static constexpr EventType<HelperEvent> MESSAGES_CHANGE{"messagesChange"};
    /// The player has taken or bought `helper`, and the board or a model has to apply it.
    static constexpr EventType<HelperEvent> ACTIVATE_HELPER{"activateHelper"};
    static constexpr EventType<HelperEvent> USE_HELPER{"useHelper"};
    /// The board has begun to apply `helper`, so the player does not get it back any more.
    static constexpr EventType<HelperEvent> HELPER_STARTED{"helperBegins"};
    /// `helper` would change nothing on the board, so the player gets it back.
    static constexpr EventType<HelperEvent> HELPER_REFUSED{"helperRefused"};
    static constexpr EventType<HelperEvent> HELPER_USED{"helperUsed"}; // the effect of `helper` on the board is over
    /// The booster `helper` begins (`isUsing`) or stops showing something on the board, as the lamp does.
    static constexpr EventType<HelperEvent> HELPER_IS_USING{"helperIsUsing"};
    static constexpr EventType<HelperEvent> COOLDOWN_TICK{"coolDownTick"};
    static constexpr EventType<HelperEvent> HIDE_CUSTOM_CURSOR{"HIDE_CUSTOM_CURSOR"}; // the bomb is no longer armed

    std::string helper = {};
    bool isUsing = false;
};
