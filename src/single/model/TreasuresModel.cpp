/*
 * Follows the treasures of the zones from gathering keys to opening a chest. The table says how
 * many keys fill each chest; which full chests are still unopened is kept in `ItemsModel`, as
 * entries in the `info` of the item "chest". `collectItem` adds an entry when the keys reach a
 * chest's number, the queries look for it, and `reward` removes it and pays out.
 */
#include "model/TreasuresModel.h"

#include "model/Awards.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/UserModel.h"
#include "services/CallsMap.h"
#include "services/DataReaders.h"
#include "services/StatsController.h"
#include "utils/StringUtil.h"

#include <algorithm>

static const DataReaders::TablesReader tablesReader{
    [](const Value& data) { TreasuresModel::current().loadTreasureData(data["ZONE_TREASURE_DATA"]); }};

namespace {

/// The entry for a full treasure in the `info` of the item "chest".
std::string fullTreasureEntry(int zone, int chestLevel)
{
    // Zone 3 and chest level 2 give "3_2". Adding, finding and removing an entry all depend on
    // this form, and `zonesWithFullTreasure` needs the zone to come first.
    return std::to_string(zone) + "_" + std::to_string(chestLevel);
}

std::vector<std::string> fullTreasureEntries()
{
    const ItemVO* chest = ItemsModel::current().getItem(ItemsModel::CHEST);
    return chest ? StringUtil::split(chest->info, ',') : std::vector<std::string>();
}

} // namespace

const ZoneTreasureVO* TreasuresModel::getTreasureByZone(int zone) const
{
    const auto treasure = std::ranges::find_if(_treasures, [zone](const ZoneTreasureVO& each) {
        // Both ends belong to the range, so {1, 5} covers zones 1 to 5. A row without exactly two
        // bounds is skipped, and the first match wins.
        return each.range.size() == 2 && each.range[0] <= zone && zone <= each.range[1];
    });
    // The pointer leads into `_treasures`, so it must not be kept beyond a change of the table.
    return treasure == _treasures.end() ? nullptr : &*treasure;
}

const ZoneTreasureLevelVO* TreasuresModel::getTreasureByZoneAndKeys(int zone, int gathered) const
{
    // Returns the first chest in the table's order that is either not full yet or full but
    // unopened. With chests at 10 and 20 keys and 12 gathered, that is the first one until it is
    // opened, then the second. When all are opened, the result is null.
    if (const ZoneTreasureVO* treasure = getTreasureByZone(zone))
        for (const ZoneTreasureLevelVO& chest : treasure->treasures)
            if (chest.keys > gathered || shouldBeAwarded(zone, chest.level))
                return &chest;
    return nullptr;
}

void TreasuresModel::collectItem(const std::string& item, int levelNo) const
{
    const int zone = LevelsModel::current().getZone(levelNo);
    // Has to be read before the item is added, because comparing both counts shows which chests
    // this item has filled. For a chest of 10 keys, going from 9 to 10 adds an entry, but going
    // from 10 to 11 does not add a second one.
    const int before = UserModel::current().getAllKeysByZone(zone);
    ItemsModel::current().addItem(item, 1, std::to_string(levelNo));
    const int gathered = UserModel::current().getAllKeysByZone(zone);
    if (const ZoneTreasureVO* treasure = getTreasureByZone(zone))
        for (const ZoneTreasureLevelVO& chest : treasure->treasures)
            if (before < chest.keys && chest.keys <= gathered)
                ItemsModel::current().addItemWithoutServerCall(ItemsModel::CHEST, 1,
                                                               fullTreasureEntry(zone, chest.level));
}

bool TreasuresModel::shouldBeAwarded(int zone, int chestLevel) const
{
    return ItemsModel::current().hasGotByString(ItemsModel::CHEST, fullTreasureEntry(zone, chestLevel));
}

std::vector<int> TreasuresModel::zonesWithFullTreasure() const
{
    std::vector<int> zones;
    // `atoi` stops at the underscore, so "12_3" gives zone 12. A zone with two unopened chests
    // appears twice.
    for (const std::string& entry : fullTreasureEntries())
        zones.push_back(std::atoi(entry.c_str()));
    return zones;
}

int TreasuresModel::fullTreasureLevel(int zone) const
{
    const ZoneTreasureLevelVO* chest = getTreasureByZoneAndKeys(zone, UserModel::current().getAllKeysByZone(zone));
    // The chest found may also be one that still lacks keys, hence the second check; 0 means that
    // no chest waits to be opened.
    return chest && shouldBeAwarded(zone, chest->level) ? chest->level : 0;
}

bool TreasuresModel::reward(int zone, int chestLevel) const
{
    const ZoneTreasureVO* treasure = getTreasureByZone(zone);
    if (!treasure || !shouldBeAwarded(zone, chestLevel))
        return false;
    // Looked up before the entry is removed, so a level that the table lacks does not cost the
    // player the entry.
    const auto chest = std::ranges::find(treasure->treasures, chestLevel, &ZoneTreasureLevelVO::level);
    if (chest == treasure->treasures.end())
        return false;
    // Without the entry, another call for the same chest fails the check above and gives nothing.
    ItemsModel::current().removeItemWithoutServerCall(ItemsModel::CHEST, fullTreasureEntry(zone, chestLevel));

    // This call reports all rewards to the server, so `giveReward` does not report them again.
    const Value rewards = chest->rewards;
    CallsMap::current().openTreasure(fullTreasureEntry(zone, chestLevel), rewards);
    const RewardVO reward = RewardVO::read(rewards);
    Awards::giveReward(reward);
    const auto report = [=](const std::string& name, int amount) {
        if (amount != 0)
            StatsController::current().awardTreasureStat(name, amount, zone, chestLevel);
    };
    // Lives and unlimited lives go into the statistics as one sum, and amounts of 0 are left out.
    report(UserModel::LIVES, reward.lives + reward.unlimitedLives);
    report(UserModel::COINS_CURRENCY, reward.coins);
    for (const auto& [name, amount] : reward.helpers)
        report(name, amount);
    return true;
}
