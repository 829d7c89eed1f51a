#pragma once

#include "model/GameModel.h"
#include "model/UserModel.h"

/// Returns the coins that the last victory gave: for the attempt, and for new stars.
inline int victoryCoins(int levelNo, int starsBefore)
{
    const int stars = UserModel::current().getLevelStars(levelNo) - starsBefore;
    return GameModel::current().lastResult.totalAwardCoinsNo + UserModel::getStarsPrize(stars);
}
