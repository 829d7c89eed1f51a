/*
 * Passes the parts of a reward on to the models that keep them: coins and cash to UserModel, lives
 * to LivesModel, boosters to HelpersModel. The chosen bar time decides which methods of the first
 * two are called, while boosters take the same way in both cases.
 */
#include "model/Awards.h"

#include "model/DailyBonusModel.h"
#include "model/HelpersModel.h"
#include "model/LivesModel.h"
#include "model/SubscriptionModel.h"
#include "model/UserModel.h"

void Awards::giveReward(const RewardVO& reward, BarUpdateTime barUpdateTime)
{
    // Either plain or unlimited lives are enough; a reward without both never reaches LivesModel.
    const bool hasLives = reward.lives > 0 || reward.unlimitedLives > 0;
    if (barUpdateTime == AT_ONCE) {
        UserModel::current().creditSilently({reward.coins, reward.cash}, true);
        if (hasLives)
            LivesModel::current().awardOfflineLives(reward.lives, reward.unlimitedLives);
    } else {
        UserModel::current().earnCoins(reward.coins, true);
        if (hasLives)
            LivesModel::current().earnLives(reward.lives, reward.unlimitedLives);
    }
    for (const auto& [name, amount] : reward.helpers)
        HelpersModel::current().awardHelper(name, amount);
}

void Awards::landAllCoinsAndLives()
{
    UserModel::current().landAllCoins();
    LivesModel::current().landAllLives();
}

void Awards::finishPendingAwards()
{
    // Announced coins are released first, so that the landing in skipRewardAnimations comes after
    // their release.
    for (const UserModel::CoinAnnouncement news : {UserModel::SIGN_IN_BONUS, UserModel::PURCHASE})
        UserModel::current().releaseAnnouncedCoins(news);
    DailyBonusModel::current().skipRewardAnimations(); // also lands coins and lives
    SubscriptionModel::current().showAwarding = false;
}
