/*
 * Turns the player's progress with the items a zone needs into percent chances, and draws one item
 * by them. The constructor copies the zone's needs into a list, and all chances are then worked
 * out together, because each depends on how the other items stand. `usesItems` changes the state
 * of an item and works them out again, so the draw and the getters can rely on the stored chances.
 * `getNextItem` runs the whole path on a temporary object and translates the drawn name into a
 * position in the level's own item list.
 */
#include "model/attempt/PredictionTreasureSystem.h"

#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "services/DataReaders.h"
#include "utils/MathUtil.h"

#include <algorithm>
#include <array>

static const DataReaders::TuningReader tuningReader{PredictionTreasureSystem::parseData};

namespace {

constexpr size_t MAX_CANDIDATE_ITEMS = 3; // all further candidates have no chance

/// The chances in percent for each candidate. `done` tells how many percent of the needed amount the player has, in
/// rising order.
std::array<double, MAX_CANDIDATE_ITEMS> candidateItemChances(const std::vector<double>& done)
{
    const int limit = PredictionTreasureSystem::maxItemPercentDifferenceAllowed;
    if (done.empty())
        return {};
    if (done.size() == 1)
        return {100};
    // With a limit of 10, 40 and 49 percent share the chance equally, while 40 and 50 give
    // everything to the first. Array entries that are not listed are zero.
    if (done.size() == 2)
        return done[1] - done[0] < limit ? std::array<double, MAX_CANDIDATE_ITEMS>{50, 50}
                                         : std::array<double, MAX_CANDIDATE_ITEMS>{100};
    // As the values rise, this difference is the largest of the three. With a limit of 10, 20, 25
    // and 29 count as equal, but 20, 25 and 30 do not.
    if (done[2] - done[0] < limit)
        return {33.3, 33.3, 33.4};
    // From here on the spread is at least the limit, and only exact ties count: 10, 50, 50 gives
    // 100, 0, 0; then 10, 10, 50 gives 50, 50, 0; and 10, 30, 50 gives 70, 30, 0.
    if (done[1] == done[2])
        return {100};
    if (done[0] == done[1])
        return {50, 50};
    return {70, 30};
}

} // namespace

void PredictionTreasureSystem::parseData(const Value& gameData)
{
    maxItemPercentDifferenceAllowed = static_cast<int>(gameData["MAX_ITEM_PERCENT_DIFFERENCE_ALLOWED"].integer());
}

PredictionTreasureSystem::PredictionTreasureSystem(int zoneNo, int levelNo, std::string predefinedItemName)
    : _predefinedItemName(PREDICTED_BY_TUTORIAL->empty() ? std::move(predefinedItemName) : *PREDICTED_BY_TUTORIAL)
{
    for (const auto& [name, amount] : LevelsModel::current().getRequiredZoneItems(zoneNo)) {
        // The name is compared with the member, because the parameter may have been moved from by
        // now.
        _requiredItems.push_back({.itemName = name,
                                  .totalNeeded = amount,
                                  .hasGot = ItemsModel::current().hasGotForLevel(name, levelNo),
                                  .isPredicted = name == _predefinedItemName});
        _requiredItems.back().update();
    }
    updateItemChances();
}

void PredictionTreasureSystem::RequiredItemVO::update()
{
    const double amount = ItemsModel::current().getAmount(itemName);
    // An item of which none is needed counts as 0 percent, which avoids a division by zero. The
    // result can exceed 100: 15 of 10 gives 150.
    percentDone = totalNeeded == 0 ? 0 : MathUtil::roundNumber(amount / totalNeeded * 100);
}

void PredictionTreasureSystem::updateItemChances()
{
    std::vector<RequiredItemVO*> candidates;
    for (RequiredItemVO& item : _requiredItems) {
        // Items that are no longer candidates must not keep an old chance.
        item.chance = 0;
        // While a predefined name is set, no other item can be a candidate, even if the predefined
        // one is used up; then all chances stay 0.
        if (_predefinedItemName.empty() ? !item.hasGot : item.isPredicted)
            candidates.push_back(&item);
    }
    // Puts the item that is missing most first, as `candidateItemChances` expects. Items with
    // equal percentages keep the order of the zone's list.
    std::ranges::stable_sort(candidates, {}, &RequiredItemVO::percentDone);
    std::vector<double> done;
    for (const RequiredItemVO* item : candidates)
        done.push_back(item->percentDone);
    const auto chances = candidateItemChances(done);
    for (size_t i = 0; i < std::min(MAX_CANDIDATE_ITEMS, candidates.size()); ++i)
        candidates[i]->chance = chances[i];
}

std::optional<PredefinedItemVO> PredictionTreasureSystem::getNextItem(const LevelVO& level)
{
    const auto nameOf = [](const std::vector<Value>& item) { return item.empty() ? "" : item.front().text(); };
    PredictionTreasureSystem odds(level.zone, level.number);
    // Without a promised item, the name is cleared. With one, it stays, so that the other items
    // remain excluded.
    for (const std::vector<Value>& item : level.items)
        if (const std::string name = nameOf(item); ItemsModel::current().hasGotForLevel(name, level.number))
            odds.usesItems(name, PREDICTED_BY_TUTORIAL->empty());
    const std::string drawn = odds.getChestData();
    const auto item = std::ranges::find(level.items, drawn, nameOf);
    // An entry without data has the name "", so an empty draw could match it without the first
    // check.
    if (drawn.empty() || item == level.items.end())
        return std::nullopt;
    const int itemNo = static_cast<int>(item - level.items.begin()) + 1;
    return PredefinedItemVO{.level = level.number,
                            .itemNo = itemNo,
                            .quantity = 1,
                            .data = Value::record({{"level", level.number},
                                                   {"itemNo", itemNo},
                                                   {"autoCollect", 0},
                                                   {"quantity", 1},
                                                   {"chance", odds.getChance(drawn)}})};
}

std::string PredictionTreasureSystem::getChestData() const
{
    std::vector<double> chances;
    for (const RequiredItemVO& item : _requiredItems)
        chances.push_back(item.chance);
    // The chances are in the order of `_requiredItems`, so the drawn index fits both lists.
    const size_t drawn = MathUtil::chanceQuantityFrom(chances);
    return drawn < _requiredItems.size() ? _requiredItems[drawn].itemName : "";
}

void PredictionTreasureSystem::usesItems(const std::string& itemName, bool cleanPredefinedItem)
{
    if (cleanPredefinedItem)
        _predefinedItemName.clear();
    for (RequiredItemVO& item : _requiredItems)
        if (item.itemName == itemName) {
            item.isPredicted = false;
            item.hasGot = true;
            item.update();
        }
    // Needed even if no item has this name, because clearing the predefined name alone changes who
    // is a candidate.
    updateItemChances();
}

double PredictionTreasureSystem::getChance(const std::string& itemName) const
{
    const auto item = std::ranges::find(_requiredItems, itemName, &RequiredItemVO::itemName);
    return item == _requiredItems.end() ? 0 : item->chance;
}

std::string PredictionTreasureSystem::getStat() const
{
    std::string all;
    for (const RequiredItemVO& item : _requiredItems) {
        all += item.itemName;
        if (item.isPredicted)
            all += ": is predicted";
        else if (item.hasGot)
            all += ": has got";
        else
            all += ": done = " + Value(item.percentDone).text() + "%, chance = " + Value(item.chance).text() + "%";
        all += '\n';
    }
    return all;
}
