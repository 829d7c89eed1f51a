#include "model/TreasuresModel.h"

#include "controller/CallsMap.h"
#include "controller/StatsController.h"
#include "controller/Wiring.h"
#include "model/HelpersModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/LivesModel.h"
#include "model/UserModel.h"
#include "utils/StringUtil.h"

#include <algorithm>

static const Wiring::Tables tables{
    [](const Value& data) { TreasuresModel::current().loadTreasureData(data["ZONE_TREASURE_DATA"]); }};

namespace {

/// As the item "chest" notes it.
std::string entryOf(int zone, int chestLevel)
{
    return std::to_string(zone) + "_" + std::to_string(chestLevel);
}

std::vector<std::string> waitingEntries()
{
    const ItemVO* chest = ItemsModel::current().getItem(ItemsModel::CHEST);
    return chest ? StringUtil::split(chest->info, ',') : std::vector<std::string>();
}

} // namespace

const ZoneTreasureVO* TreasuresModel::getTreasureByZone(int zone) const
{
    const auto treasure = std::ranges::find_if(_treasures, [zone](const ZoneTreasureVO& each) {
        return each.range.size() == 2 && each.range[0] <= zone && zone <= each.range[1];
    });
    return treasure == _treasures.end() ? nullptr : &*treasure;
}

const ZoneTreasureLevelVO* TreasuresModel::getTreasureByZoneAndKeys(int zone, int gathered) const
{
    if (const ZoneTreasureVO* treasure = getTreasureByZone(zone))
        for (const ZoneTreasureLevelVO& chest : treasure->treasures)
            if (chest.keys > gathered || shouldBeAwarded(zone, chest.level))
                return &chest;
    return nullptr;
}

void TreasuresModel::collect(const std::string& item, int levelNo) const
{
    const int zone = LevelsModel::current().getZone(levelNo);
    const int before = UserModel::current().getAllKeysByZone(zone);
    ItemsModel::current().addItem(item, 1, std::to_string(levelNo));
    const int gathered = UserModel::current().getAllKeysByZone(zone);
    if (const ZoneTreasureVO* treasure = getTreasureByZone(zone))
        for (const ZoneTreasureLevelVO& chest : treasure->treasures)
            if (before < chest.keys && chest.keys <= gathered)
                ItemsModel::current().addItem(ItemsModel::CHEST, 1, entryOf(zone, chest.level));
}

bool TreasuresModel::shouldBeAwarded(int zone, int chestLevel) const
{
    return ItemsModel::current().hasGotByString(ItemsModel::CHEST, entryOf(zone, chestLevel));
}

std::vector<int> TreasuresModel::waitingZones() const
{
    std::vector<int> zones;
    for (const std::string& entry : waitingEntries())
        zones.push_back(std::atoi(entry.c_str()));
    return zones;
}

bool TreasuresModel::reward(int zone, int chestLevel) const
{
    const ZoneTreasureVO* treasure = getTreasureByZone(zone);
    std::vector<std::string> entries = waitingEntries();
    if (!treasure || std::erase(entries, entryOf(zone, chestLevel)) == 0)
        return false;
    const auto chest = std::ranges::find(treasure->treasures, chestLevel, &ZoneTreasureLevelVO::level);
    if (chest == treasure->treasures.end())
        return false;
    ItemsModel& items = ItemsModel::current();
    items.removeItem(ItemsModel::CHEST);
    std::string others;
    for (const std::string& entry : entries)
        others += (others.empty() ? "" : ",") + entry;
    if (!others.empty())
        items.addItem(ItemsModel::CHEST, 1, others);

    // The server learns of all that is in it by this one call.
    const Value rewards = chest->rewards;
    CallsMap::current().universalAward(rewards);
    StatsController& reports = StatsController::current();
    if (const Value lives = rewards["lives"]) {
        reports.awardTreasureStat(UserModel::LIVES, static_cast<int>(lives["amount"].whole()), zone, chestLevel);
        const int amount = static_cast<int>(lives["amount"].whole());
        const bool isUnlimited = lives["type"] == "duration"; // for so many seconds
        LivesModel::current().awardOfflineLives(isUnlimited ? 0 : amount, isUnlimited ? amount : 0);
    }
    if (const int coins = static_cast<int>(rewards["coins"].whole())) {
        reports.awardTreasureStat(UserModel::COINS_CURRENCY, coins, zone, chestLevel);
        UserModel::current().addCoins(coins, true);
    }
    for (const Value& helper : rewards["helpers"].items()) {
        const std::string name = helper["helper"].text();
        const int amount = static_cast<int>(helper["amount"].whole());
        reports.awardTreasureStat(name, amount, zone, chestLevel);
        HelpersModel::current().awardHelper(name, amount);
    }
    return true;
}
