/*
 * Puts the current models into the state that an example panel needs. It writes to the shared
 * models directly and doesn't restore them, so a later example starts from what an earlier one has
 * left.
 */
#include "view/panels/map/PoiExamples.h"

#include "model/AdMediationModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/UserModel.h"

#include <algorithm>

namespace {

void setItemAmount(const std::string& item, int amount, const std::string& info = "")
{
    ItemsModel::current().loadUserItems(
        Value::list({Value::record({{"name", item}, {"amount", amount}, {"info", info}})}));
}

} // namespace

// levelNo must belong to an existing level. The first `kinds` items get their full amount and the
// others half, rounded down: with kinds = 1 and needs of 4 and 5, the player gets 4 and 2, each on
// top of the item's offset.
void PoiExamples::giveRequiredItems(int levelNo, size_t kinds)
{
    const LevelVO& poi = *LevelsModel::current().getLevel(levelNo);
    for (const RequiredItem& item : poi.requiredItems) {
        const bool isMissing = kinds == 0;
        kinds -= isMissing ? 0 : 1;
        setItemAmount(item.name, poi.itemOffset(item.name) + (isMissing ? item.amount / 2 : item.amount));
    }
}

void PoiExamples::setWonHouses(const std::vector<int>& pois)
{
    std::string info;
    // Goes through all houses of zone 1, so those not listed lose their stars. For houses 1 and 3,
    // info becomes "1,3,".
    for (const LevelVO* poi : LevelsModel::current().getLevelsByZone(1, LevelVO::POI_LEVEL)) {
        const bool isWon = std::ranges::count(pois, poi->level) > 0;
        UserModel::current().user()->levels[poi->number].stars = isWon;
        if (isWon)
            info += std::to_string(poi->level) + ",";
    }
    setItemAmount(ItemsModel::KEY, static_cast<int>(pois.size()), info);
}

void PoiExamples::setUnlimitedTimeOwned(bool isOwned)
{
    setItemAmount(ItemsModel::INFINITY_TIME, isOwned, isOwned ? "2," : "");
}

void PoiExamples::setUnlimitedTimeAdOffered(bool isOffered)
{
    Value placements = Value::list();
    if (isOffered)
        placements.add(Value::record({{"name", AdMediationModel::AD_UNLIM_TIME}, {"adshow", true}}));
    AdMediationModel::current().load(
        Value::record({{"userData", Value::record({{"ads_profile", Value::record({{"placements", placements}})}})}}));
}
