/*
 * Picks the victory's item in two stages and books it for the player. A level without collected
 * items first tries its predefined item, unless a tutorial has set a prediction; if that yields no
 * name, the prediction system draws one. Only a non-empty name reaches `TreasuresModel`.
 */
#include "model/attempt/ChestItem.h"

#include "managers/StorageManager.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/TreasuresModel.h"
#include "model/attempt/PredictionTreasureSystem.h"

namespace {

/// The item's name; "" if the level has no such item.
std::string itemNameOf(const LevelVO& level, const PredefinedItemVO& item)
{
    // `itemNo` counts from 1. A 0 turns into a huge index through the cast, so the bounds check
    // rejects it like a number that is too high.
    const auto place = static_cast<size_t>(item.itemNo - 1);
    return place < level.items.size() && !level.items[place].empty() ? level.items[place].front().text() : "";
}

} // namespace

ChestItem ChestItem::giveChestItem(const LevelVO& level)
{
    ItemsModel& items = ItemsModel::current();
    const LevelsModel& levels = LevelsModel::current();
    ChestItem chosen;
    if (items.collectedAmountForLevel(level.number) == 0 && PredictionTreasureSystem::PREDICTED_BY_TUTORIAL->empty()) {
        StorageManager::current().setOpenedChests(level.number, Value::list({0, 0, 0}));
        if (const PredefinedItemVO* first = levels.getPredefinedLevelItems(level.number))
            chosen.name = itemNameOf(level, *first);
    }
    // A predefined item counts as needed whatever the zone requires.
    chosen.isNeededForHouse = !chosen.name.empty();
    if (chosen.name.empty())
        if (const auto drawn = PredictionTreasureSystem::getNextItem(level))
            chosen.name = itemNameOf(level, *drawn);
    if (chosen.name.empty())
        return chosen;
    TreasuresModel::current().collectItem(chosen.name, level.number);
    const auto required = levels.getRequiredZoneItems(level.zone);
    const auto need = required.find(chosen.name);
    // With a need of 2, an amount of 2 still counts as needed, 3 does not.
    chosen.isNeededForHouse =
        chosen.isNeededForHouse || (need != required.end() && items.getAmount(chosen.name) <= need->second);
    return chosen;
}
