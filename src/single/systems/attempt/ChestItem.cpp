/*
 * Picks the reward for a level, books it under the level's number and then works out whether the
 * zone still wants it. A predefined item goes first, but only while nothing has been collected for
 * the level and the tutorial predicts nothing; otherwise the prediction system chooses.
 */
#include "systems/attempt/ChestItem.h"

#include "managers/StorageManager.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/TreasuresModel.h"
#include "systems/chests/PredictionTreasureSystem.h"

ChestItem ChestItem::give(const LevelVO& level)
{
    ItemsModel& items = ItemsModel::current();
    const LevelsModel& levels = LevelsModel::current();
    ChestItem chosen;
    if (items.collectedAmountForLevel(level.number) == 0 && PredictionTreasureSystem::PREDICTED_BY_TUTORIAL->empty()) {
        StorageManager::current().setOpenedChests(level.number, Value::list({0, 0, 0}));
        if (const PredefinedItemVO* first = levels.getPredefinedLevelItems(level.number))
            chosen = {*first, true};
    }
    if (!chosen.item)
        chosen.item = PredictionTreasureSystem::getNextItem(level);
    if (!chosen.item)
        return chosen;
    // itemNo counts from 1. A 0 becomes -1 and, as size_t, a huge number, so the one range check
    // below catches both ends.
    const auto place = static_cast<size_t>(chosen.item->itemNo - 1);
    if (place >= level.items.size() || level.items[place].empty())
        return chosen;
    const std::string name = level.items[place].front().text();
    TreasuresModel::current().collect(name, level.number);
    const auto required = levels.getRequiredZoneItems(level.zone);
    const auto need = required.find(name);
    // Compared after collect(), hence <=: with 3 required, an amount of 3 still counts as needed,
    // 4 does not.
    chosen.isNeeded = chosen.isNeeded || (need != required.end() && items.getAmount(name) <= need->second);
    return chosen;
}
