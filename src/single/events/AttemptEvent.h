#pragma once

#include "event/EventSender.h"
#include "records/GameEndVO.h"

/// Tells controllers what an attempt has brought. The events of the board are in `GameEvent`.
struct AttemptEvent {
    /// An attempt has ended, and its results and rewards are in the player record. Now the animations at the end of the
    /// level begin, and the next map knows what to show first. Also sent after a restart, for a victory whose
    /// animations the player has not seen to their end.
    static constexpr EventType<GameEndVO> RECORDED{"attemptRecorded"};
};
