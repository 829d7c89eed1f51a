#pragma once

#include "event/EventSender.h"

/// Sent on the event bus when the state of the board changes.
struct BoardEvent {
    static constexpr EventType<BoardEvent> BOARD_START{"boardStart"};   // the player can match tiles now
    static constexpr EventType<BoardEvent> BOARD_STOP{"boardStop"};     // at the level's end and during a shuffle
    static constexpr EventType<BoardEvent> BOARD_STABLE{"boardStable"}; // no tile moves any more
};
