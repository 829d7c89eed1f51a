/*
 * Turns two notations for rewards into one `RewardVO`. `read` takes a single record, `readEntries`
 * goes through a list of typed entries, and `readEntry` wraps its entry in a list to share that
 * code. Amounts from the data pass through `toAmount`.
 */
#include "model/vos/RewardVO.h"

#include "systems/lives/LifeCounter.h"

#include <algorithm>
#include <limits>

namespace {

// Negative numbers become 0 and numbers too large for an int become its maximum, so the cast can't
// overflow.
int toAmount(const Value& value)
{
    return static_cast<int>(std::clamp<int64_t>(value.integer(), 0, std::numeric_limits<int>::max()));
}

/// Game data can list lives among the boosters.
void addHelper(RewardVO& reward, const std::string& name, int amount)
{
    if (name == "life")
        reward.lives += amount;
    else if (!name.empty())
        reward.helpers.push_back({name, amount});
}

} // namespace

RewardVO RewardVO::read(const Value& source)
{
    RewardVO reward{.coins = toAmount(source["coins"]), .cash = toAmount(source["cash"])};
    const Value lives = source["lives"];
    // This must come before the boosters are read, because `addHelper` adds to `lives` while this
    // assigns it.
    if (lives["type"] == "count")
        reward.lives = toAmount(lives["amount"]);
    else if (const int64_t unit = LifeCounter::secondsOfUnit(lives.view()); unit > 0)
        reward.unlimitedLives = toAmount(unit * toAmount(source["interval"]));
    else
        reward.unlimitedLives = toAmount(lives.isRecord() ? lives["amount"] : lives);
    for (const Value& helper : source["helpers"].items())
        addHelper(reward, (helper.has("helper") ? helper["helper"] : helper["name"]).text(),
                  toAmount(helper["amount"]));
    if (source["helper"])
        addHelper(reward, source["helper"].text(), 1);
    return reward;
}

RewardVO RewardVO::readEntry(const Value& entry)
{
    return readEntries(Value::list({entry}));
}

RewardVO RewardVO::readEntries(const Value& entries)
{
    RewardVO reward;
    for (const Value& entry : entries.items()) {
        const int amount = toAmount(entry["amount"]), seconds = toAmount(entry["unlimitedFor"]);
        if (entry["type"] == "currency" || entry["name"] == "coins")
            reward.coins = amount;
        else if (entry["name"] == "life") {
            // Both fields are set, so a later entry replaces an earlier one completely: 3 lives
            // followed by 1800 seconds leave 0 lives.
            reward.lives = seconds > 0 ? 0 : amount;
            reward.unlimitedLives = seconds;
        } else if (entry["type"] == "helper")
            reward.helpers.push_back({entry["name"].text(), amount});
    }
    return reward;
}
