/*
 * Turns the server's list of rewards into icons and short texts. Coins and boosters show a count,
 * while lives and energy show a duration if they are unlimited.
 */
#include "view/components/LiveOpReward.h"

#include "model/LivesModel.h"

std::vector<LiveOpReward> LiveOpReward::all(const Value& rewards)
{
    std::vector<LiveOpReward> shown;
    for (const Value& reward : rewards.items()) {
        const std::string name = reward["name"].text();
        const bool isUnlimited = !reward["unlimitedFor"].isNone();
        const std::string amount = isUnlimited
                                       ? LivesModel::getTimeForLives(static_cast<int>(reward["unlimitedFor"].integer()))
                                       : "x" + reward["amount"].text();
        // Any currency counts as coins, whatever its name. A helper that is neither kind of life
        // becomes a booster whose icon comes from its name: "bomb" would give
        // "helpers/bombSmallIcon".
        if (reward["type"] == "currency")
            shown.push_back({COINS, "icons/coins3", "x" + reward["amount"].text()});
        else if (reward["type"] != "helper")
            continue;
        else if (name == "life")
            shown.push_back({LIVES, isUnlimited ? "icons/livesIconUnlim" : "icons/livesIcon", amount});
        else if (name == "liveops_life")
            shown.push_back({ENERGY, isUnlimited ? "energyIconUnlim" : "energyIcon", amount});
        else
            shown.push_back({BOOSTER, "helpers/" + name + "SmallIcon", "x" + reward["amount"].text()});
    }
    return shown;
}
