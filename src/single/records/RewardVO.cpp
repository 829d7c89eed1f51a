/*
 * Brings two shapes of reward data into one `RewardVO`: `read` takes a record with a key per kind
 * of reward, `readLiveOpRewards` a list of named entries.
 */
#include "records/RewardVO.h"

RewardVO RewardVO::read(const Value& source)
{
    const auto whole = [](const Value& value) { return static_cast<int>(value.integer()); };
    const Value given = source["lives"];
    const int lives = whole(given.isRecord() ? given["amount"] : given);
    // Without the type "count", the number is taken as unlimited lives, so at most one of the two
    // fields is set.
    const bool isCount = given["type"] == "count";
    RewardVO reward{.coins = whole(source["coins"]),
                    .cash = whole(source["cash"]),
                    .lives = isCount ? lives : 0,
                    .unlimitedLives = isCount ? 0 : lives};
    for (const Value& helper : source["helpers"].items())
        reward.helpers.push_back(
            {(helper.has("helper") ? helper["helper"] : helper["name"]).text(), whole(helper["amount"])});
    return reward;
}

RewardVO RewardVO::readLiveOpRewards(const Value& rewards)
{
    RewardVO reward;
    for (const Value& each : rewards.items()) {
        const int amount = static_cast<int>(each["amount"].integer()),
                  seconds = static_cast<int>(each["unlimitedFor"].integer());
        if (each["name"] == "life") {
            // An amount of 1 with `unlimitedFor` 3600 gives 0 lives and 3600 unlimited. A later
            // "life" entry replaces an earlier one, while helpers add up.
            reward.lives = seconds > 0 ? 0 : amount;
            reward.unlimitedLives = seconds;
        } else if (each["type"] == "helper")
            reward.helpers.push_back({each["name"].text(), amount});
        else if (each["type"] == "currency")
            reward.coins = amount;
    }
    return reward;
}
