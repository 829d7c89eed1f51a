#include "controller/Restoration.h"

#include "controller/CallsMap.h"
#include "controller/Context.h"
#include "managers/StorageManager.h"
#include "model/UserModel.h"
#include "model/vos/UserVO.h"
#include "service/ServiceCaller.h"

#include <algorithm>

namespace {

bool hasWon(const Value& userData)
{
    return std::ranges::any_of(userData["levelStars"].items(), [](const Value& stars) { return stars.whole() > 0; });
}

/// Stars pay when the server hears of them.
void reportLevels(const UserVO& user, const Value& prizes, int coins)
{
    CallsMap& calls = CallsMap::current();
    for (const auto& [number, level] : user.levels) {
        if (level.stars > 0)
            coins += static_cast<int>(prizes[static_cast<size_t>(level.stars - 1)].whole());
        if (level.isPlayed)
            calls.saveUserData(
                {.levelNo = number, .score = level.highScore, .stars = level.stars, .isFails = level.stars == 0});
    }
    if (user.coins > coins)
        calls.addCoins(user.coins - coins);
    else if (user.coins < coins)
        calls.removeCoins(coins - user.coins);
}

void reportBelongings(const Value& stored)
{
    CallsMap& calls = CallsMap::current();
    for (const Value& helper : stored["helpers"].items())
        if (const int64_t amount = helper["amount"].whole(); amount > 0)
            calls.addHelpers(helper["name"].text(), static_cast<int>(amount));
    const Value items = Value::list();
    for (const Value& item : stored["items"].items())
        if (item["amount"].whole() > 0)
            items.add(Value::record({{"item", item["name"]}, {"amount", item["amount"]}, {"info", item["info"]}}));
    calls.addItemList(items);
}

void reportWay(const Value& stored)
{
    CallsMap& calls = CallsMap::current();
    const Value profile = stored["profile"], times = stored["customData"];
    calls.changeLocale(stored["userData"]["locale"].text());
    calls.setStoryNo(static_cast<int>(profile["storyNo"].whole()));
    for (const Value& trophy : profile["trophies"].items())
        calls.awardTrophy(static_cast<int>(trophy.whole()));
    for (const auto [step, isSeen] : stored["tutorials"].members())
        calls.setTutorialStep(std::string(step));
    for (const Value& time : times["poiTime"].items())
        calls.storePoiData(time);
    for (const char* name : {"finishedZoneTimestamp", "lastOpenedChestTimestamp"})
        calls.customData(Value::record({{name, times[name]}}));
}

/// Set by set, and the present one level by level.
void reportLoop(const Value& loop)
{
    CallsMap& calls = CallsMap::current();
    for (int64_t set = std::min<int64_t>(loop["complete_sets"].whole(), 1000); set > 0; --set) {
        calls.startEndGame(1, 1);
        calls.completeEndGame(1, {}, true);
    }
    if (!loop["active"])
        return;
    calls.startEndGame(static_cast<int>(loop["seed"].whole()), static_cast<int>(loop["history"].size()));
    for (int level = 1; level < loop["current_level"].whole() && level < 1000; ++level)
        calls.completeEndGame(level, {}, false);
}

} // namespace

bool Restoration::isDue(const Value& answer)
{
    return answer["userData"].isRecord() && !Context::isUnidentified() && !hasWon(answer["userData"]) &&
           hasWon(StorageManager::current().getUserData()["userData"]);
}

/// What still waits to be reported is in the device's record already.
void Restoration::begin(const Value& answer, const Value& gameData)
{
    const std::string user = UserModel::current().userId(), account = answer["userData"]["userId"].text();
    ServiceCaller& caller = ServiceCaller::current();
    caller.hold(true);
    caller.forgetCalls(user);
    if (account != user)
        CallsMap::takeOver(user, account);
    const Value stored = StorageManager::current().getUserData();
    reportLevels(UserVO(stored["userData"]), gameData["CONFIG"]["STARS_PRIZE"],
                 static_cast<int>(answer["userData"]["coins"].whole()));
    reportBelongings(stored);
    reportWay(stored);
    reportLoop(stored["egl"]);
    caller.hold(false);
}
