#pragma once

#include "records/RewardVO.h"

/// Gives the player rewards that the server adds to its own record by itself. They count at once, although coins and
/// lives are shown in their bars only when a view or `landAllCoinsAndLives` lets them land there.
struct Awards {
    static void giveReward(const RewardVO& reward);
    static void landAllCoinsAndLives();
    /// Called before another player signs in: ends everything that would still show this player's rewards.
    static void finishPendingAwards();
};
