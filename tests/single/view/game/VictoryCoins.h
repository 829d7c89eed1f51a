#pragma once

#include "model/GameModel.h"
#include "model/UserModel.h"

/// What the last victory paid: for the attempt, and for stars that the player did not have before.
inline int victoryCoins(int levelNo, int starsBefore)
{
    const int stars = UserModel::current().getLevelStars(levelNo) - starsBefore;
    return GameModel::current().lastEnd.totalAwardCoinsNo + UserModel::getStarsPrize(stars);
}
