/*
 * Shows the rewards of a zone's treasure chest and gives them out when they are claimed. The zone
 * and chest level from the opening data select the picture, the list of rewards and the chest on
 * the map, through overrides that the base panel uses. Claiming works with or without a visible
 * map chest; in both cases the map is to be asked afterwards to check for another full chest.
 */
#include "view/panels/map/TreasureRewardPanel.h"

#include "controller/AutoPopController.h"
#include "events/MapEvent.h"
#include "managers/AssetsManager.h"
#include "model/LivesModel.h"
#include "model/TreasuresModel.h"
#include "services/EventsMap.h"
#include "view/map/Map.h"
#include "view/map/MapChest.h"
#include "view/screens/MapScreen.h"

#include <algorithm>

static const EventsMap::Route<TreasureRewardPanel> route{
    OpenPanelEvent::TREASURE_REWARD_PANEL,
    {{"closed", {.zone = 1, .chestLevel = 3}},
     {"open",
      {.zone = 1, .chestLevel = 4},
      {},
      [] { PopUpManager::current().getPanel<TreasureRewardPanel>()->open(); },
      3}}};

void TreasureRewardPanel::createChildren()
{
    // Set before the base class builds its children, because the overrides below read it.
    _treasure = initObj.as<TreasureInit>();
    ChestRewardPanel::createChildren();
}

Ref<Clip> TreasureRewardPanel::createChest() const
{
    return AssetsManager::current().createClipOrEmpty("MapChest" + std::to_string(_treasure.chestLevel), "Rewards");
}

std::vector<ChestRewardPanel::Reward> TreasureRewardPanel::rewards() const
{
    const ZoneTreasureVO* zone = TreasuresModel::current().getTreasureByZone(_treasure.zone);
    // An unknown zone or chest level gives an empty list, so the panel shows no rewards instead of
    // failing.
    if (!zone)
        return {};
    const auto chest = std::ranges::find(zone->treasures, _treasure.chestLevel, &ZoneTreasureLevelVO::level);
    if (chest == zone->treasures.end())
        return {};
    const auto times = [](const Value& amount) { return "x" + amount.text(); };
    std::vector<Reward> rewards;
    if (const Value lives = chest->rewards["lives"]) {
        // Lives come either as a number or as a duration. An amount of 3 with the type "count" is
        // shown as "x3"; with another type the amount is turned into a text for the time.
        const bool isCount = lives["type"] == "count";
        rewards.push_back({isCount ? "icons/livesIcon" : "icons/lives2",
                           isCount ? times(lives["amount"])
                                   : LivesModel::getTimeForLives(static_cast<int>(lives["amount"].integer()))});
    }
    if (const Value coins = chest->rewards["coins"])
        rewards.push_back({"icons/coins3", times(coins)});
    for (const Value& helper : chest->rewards["helpers"].items())
        rewards.push_back({"helpers/" + helper["helper"].text() + "SmallIcon", times(helper["amount"])});
    return rewards;
}

/// The chest of this treasure on the world map. Null if no map or the map of another world is shown.
MapChest* TreasureRewardPanel::mapChest() const
{
    const Map* map = MapScreen::shownMap();
    return map ? map->chest(_treasure.zone) : nullptr;
}

DisplayObject* TreasureRewardPanel::chestOnMap() const
{
    const MapChest* chest = mapChest();
    return chest ? chest->chestView() : nullptr;
}

/// Gives the rewards. Then the map looks for the next full treasure. If there is one, the screen takes no touches in
/// the meantime.
void TreasureRewardPanel::claimReward()
{
    const TreasuresModel& treasures = TreasuresModel::current();
    // The rewards are given before the map is consulted, so they don't depend on a chest being
    // shown.
    treasures.reward(_treasure.zone, _treasure.chestLevel);
    const AutoPopController::QueuePause queuePause =
        treasures.zonesWithFullTreasure().empty() ? nullptr : AutoPopController::current().pauseQueue();
    // The callback carries its own copy of the dispatcher and of the pause. The queue thus stays
    // paused while the chest still holds the callback, even if this panel is gone.
    const auto next = [dispatcher = dispatcher, queuePause] { dispatcher->send(MapEvent::CHECK_AWARD_CHEST); };
    if (MapChest* chest = mapChest())
        chest->startNextLevel(next);
    else
        next();
}
