/*
 * Compares the record on the device with the server's answer and turns the differences into
 * ordinary calls. `isRestorationNeeded` decides whether won levels are missing from the answer;
 * `restoreServerRecord` then pauses the call queue, drops what is queued, moves the player's data
 * to the answer's account if the ids differ, and lets the helpers report one part of the record
 * each. Some helpers report only what exceeds the answer, others the stored values as they are.
 */
#include "controller/Restoration.h"

#include "managers/StorageManager.h"
#include "model/SubscriptionModel.h"
#include "model/UserModel.h"
#include "records/UserVO.h"
#include "service/ServerClock.h"
#include "service/ServiceCaller.h"
#include "services/CallsMap.h"
#include "services/Context.h"

#include <algorithm>

namespace {

int starsInLevel(const UserVO::Levels& levels, int levelNo)
{
    // A level that is missing and one without stars both give 0, so callers can't tell them apart.
    const auto level = levels.find(levelNo);
    return level == levels.end() ? 0 : level->second.stars;
}

int64_t amountOf(const Value& list, const Value& name)
{
    for (const Value& entry : list.items())
        if (entry["name"] == name)
            return entry["amount"].integer();
    return 0;
}

/// The server pays coins for new stars by itself, so only the difference to the player's coins is reported.
void reportLevels(const UserVO& user, const UserVO& known, const Value& prizes)
{
    CallsMap& calls = CallsMap::current();
    // Follows the balance that the server will reach by itself. With 100 known coins and a prize
    // of 20 for new stars it expects 120, so 150 stored coins lead to `addCoins(30)` and 90 to
    // `removeCoins(30)`.
    int coins = known.coins;
    for (const auto& [number, level] : user.levels) {
        const int stars = level.stars - starsInLevel(known.levels, number);
        if (stars > 0)
            coins += static_cast<int>(prizes[static_cast<size_t>(stars - 1)].integer());
        // A level without new stars is still reported if it has a result and the server doesn't
        // know it, which keeps lost levels.
        if (stars > 0 || (level.hasResult && !known.level(number)))
            calls.saveUserData(
                {.levelNo = number, .score = level.highScore, .stars = level.stars, .isLost = level.stars == 0});
    }
    if (user.coins > coins)
        calls.addCoins(user.coins - coins);
    else if (user.coins < coins)
        calls.removeCoins(coins - user.coins);
}

void reportHelpersAndItems(const Value& stored, const Value& known)
{
    CallsMap& calls = CallsMap::current();
    for (const Value& helper : stored["helpers"].items())
        if (const int64_t more = helper["amount"].integer() - amountOf(known["helpers"], helper["name"]); more > 0)
            calls.addHelpers(helper["name"].text(), static_cast<int>(more));
    // Unlike helpers, items are sent with their whole stored amount, without subtracting what the
    // answer contains.
    const Value items = Value::list();
    for (const Value& item : stored["items"].items())
        if (item["amount"].integer() > 0)
            items.add(Value::record({{"item", item["name"]}, {"amount", item["amount"]}, {"info", item["info"]}}));
    calls.addItemList(items);
}

/// Reports cash and the remaining time of unlimited lives and of the subscription, most of which the player has paid
/// for.
void reportPurchases(const Value& stored, const Value& known)
{
    const Value lives = stored["lives"];
    // The stored duration counts from `time`, so the time since then is subtracted, too: 3600
    // stored, 600 passed and 1000 known leave 2000 seconds to report.
    const int64_t passed = ServerClock::current().now() - lives["time"].integer(),
                  seconds = lives["freeLives"].integer() - passed - known["lives"]["freeLives"].integer(),
                  cash = stored["userData"]["cash"].integer() - known["userData"]["cash"].integer();
    // One of the two values may be negative while the other is positive; it is raised to 0 so that
    // the award takes nothing away.
    if (cash > 0 || seconds > 0)
        CallsMap::current().universalAward(
            Value::record({{"cash", std::max<int64_t>(0, cash)}, {"lives", std::max<int64_t>(0, seconds)}}));
    const auto secondsTo = [&stored](const char* moment) {
        return ServerClock::current().secondsUntil(stored[moment].integer());
    };
    // A subscription that has already ended is not reported.
    if (const int64_t left = secondsTo(SubscriptionModel::END_TIME_KEY); left > 0)
        CallsMap::current().restoreSubscription(left, secondsTo(SubscriptionModel::NEXT_GIFT_TIME_KEY));
}

void reportProgress(const Value& stored)
{
    CallsMap& calls = CallsMap::current();
    const Value profile = stored["profile"], times = stored["customData"];
    calls.changeLocale(stored["userData"]["locale"].text());
    calls.setStoryNo(static_cast<int>(profile["storyNo"].integer()));
    for (const Value& trophy : profile["trophies"].items())
        calls.awardTrophy(static_cast<int>(trophy.integer()));
    for (const auto [step, isSeen] : stored["tutorials"].members())
        calls.setTutorialStep(std::string(step));
    for (const Value& time : times["poiTime"].items())
        calls.storePoiData(time);
    for (const char* name : {"finishedZoneTimestamp", "lastOpenedChestTimestamp"})
        calls.customData(Value::record({{name, times[name]}}));
}

/// Reports each finished set of endless levels, then each level that was won in the current set.
void reportEndlessLevels(const Value& loop, const Value& known)
{
    constexpr int64_t MAX_CALLS_PER_KIND = 1000;
    CallsMap& calls = CallsMap::current();
    if (!loop["seed"] || known["seed"] == loop["seed"])
        return;
    // Only sets beyond the server's count are reported: 5 stored and 2 known give three pairs of
    // calls, and a negative difference gives none.
    for (int64_t sets = loop["complete_sets"].integer() - known["complete_sets"].integer(), i = 0;
         i < std::min(sets, MAX_CALLS_PER_KIND); ++i) {
        calls.startEndGame(1, 1);
        calls.completeEndGame(1, 1, {}, true);
    }
    if (!loop["active"])
        return;
    const auto seed = static_cast<int>(loop["seed"].integer());
    calls.startEndGame(seed, static_cast<int>(loop["history"].size()));
    // The current level is not won yet, so the loop stops before it: with `current_level` 4,
    // levels 1 to 3 are reported.
    for (int level = 1; level < std::min(loop["current_level"].integer(), MAX_CALLS_PER_KIND); ++level)
        calls.completeEndGame(seed, level, {}, false);
}

} // namespace

bool Restoration::isRestorationNeeded(const Value& answer, const UserVO::Levels& known)
{
    if (!answer["userData"].isRecord() || answer["isDeleted"] || Context::isUnidentified())
        return false;
    const UserVO* playing = UserModel::current().user();
    // Storage is read only if no player is active, because the active player's levels take
    // precedence.
    const UserVO stored(playing ? Value() : StorageManager::current().getUserData()["userData"]);
    // Only levels without any stars on the server count. Two stored stars against none give true,
    // but three against one do not.
    return std::ranges::any_of((playing ? *playing : stored).levels, [&known](const auto& level) {
        return level.second.stars > 0 && starsInLevel(known, level.first) == 0;
    });
}

/// Queued calls are deleted because the stored record, which is reported as a whole, already contains their changes.
void Restoration::restoreServerRecord(const Value& answer, const Value& gameData)
{
    const std::string user = UserModel::current().userId(), account = answer["userData"]["userId"].text();
    ServiceCaller& caller = ServiceCaller::current();
    // The queue stays paused until the last report has been added; each path through this method
    // must resume it.
    caller.setQueuePaused(true);
    caller.deleteCalls(user);
    if (account != user)
        CallsMap::movePlayerData(user, account);
    // Read only after the player's data has been moved to the account in the answer.
    const Value stored = StorageManager::current().getUserData();
    reportLevels(UserVO(stored["userData"]), UserVO(answer["userData"]), gameData["CONFIG"]["STARS_PRIZE"]);
    reportHelpersAndItems(stored, answer);
    reportPurchases(stored, answer);
    reportProgress(stored);
    reportEndlessLevels(stored["egl"], answer["endGame"]);
    caller.setQueuePaused(false);
}
