#pragma once

#include "model/vos/RewardVO.h"

/// Gives the player rewards that the server adds to its own record by itself. They count at once, although coins and
/// lives are shown in their bars only when they have landed there.
struct Awards {
    /// Gives a reward. Its coins and lives have to be landed, by a view or by `landAll`.
    static void give(const RewardVO& reward);
    static void landAll();
    /// Called before another player signs in: lands all, so that the next player does not see what this one has won.
    static void clearForNextPlayer();
};
