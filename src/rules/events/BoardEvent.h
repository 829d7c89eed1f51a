#pragma once

#include "event/EventSender.h"

/// The state of the board.
struct BoardEvent {
    static constexpr EventType<BoardEvent> BOARD_START{"boardStart"};
    static constexpr EventType<BoardEvent> BOARD_STOP{"boardStop"};
    static constexpr EventType<BoardEvent> BOARD_STABLE{"boardStable"};
};
