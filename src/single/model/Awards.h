#pragma once

#include "model/vos/RewardVO.h"

/// What a player wins and the server counts by itself. It is his at once, whatever is still shown of it.
struct Awards {
    /// Coins and lives are under way until somebody lands them.
    static void take(const RewardVO& reward);
    static void landAll();
    /// Before somebody else plays: nothing flies to him that is another one's.
    static void leaveNone();
};
