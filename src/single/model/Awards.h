#pragma once

#include "model/vos/RewardVO.h"

/// Gives the player rewards and purchases that the server adds to its own record by itself.
struct Awards {
    /// When the bars show coins and lives. The player can use them at once in any case.
    enum BarUpdateTime {
        WHEN_LANDED, // as soon as a view or `landAllCoinsAndLives` lets them land there
        AT_ONCE
    };
    static void giveReward(const RewardVO& reward, BarUpdateTime barUpdateTime = WHEN_LANDED);
    static void landAllCoinsAndLives();
    /// Called before another player signs in: ends everything that would still show this player's rewards.
    static void finishPendingAwards();
};
