/*
 * Plays the rewards of the last attempt in steps that are chained by timers and landing callbacks.
 * `show` starts on an event, takes over the list of won items and turns it into flights; the icons
 * hop out of the level, rest, and fly to their targets, while coins and a chest key use places
 * beside them. The landing of the last item leads to `onAllItemsLanded` and then to a gate panel
 * or a tutorial. `_areRewardsPending` tells the map's views to hold back what has not landed, and
 * `_queuePause` keeps other panels closed meanwhile.
 */
#include "view/map/MapRewards.h"

#include "controller/AutoPopController.h"
#include "display/Image.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "model/Awards.h"
#include "model/GameModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/TutorialsModel.h"
#include "model/UserModel.h"
#include "services/Context.h"
#include "services/FunnelController.h"
#include "tween/Tween.h"
#include "utils/LayoutManager.h"
#include "view/map/Hop.h"
#include "view/map/Map.h"
#include "view/map/MapCamera.h"
#include "view/map/MapChest.h"
#include "view/map/MapFlow.h"
#include "view/map/MapLevelPoi.h"
#include "view/map/MapLock.h"

#include <algorithm>

namespace {

constexpr double NEXT_PANEL_DELAY = 0.5; // seconds until the next panel may open if nothing flies
constexpr double DELAY_BETWEEN_ITEM_FLIGHTS = 0.15, DELAY_BETWEEN_ITEM_HOPS = 0.2, ITEM_FLIGHT_DELAY = 1.7,
                 ITEM_FLIGHT_DELAY_PER_COIN = 0.1;
constexpr double CAMERA_MOVE_DELAY = 0.1, CAMERA_MOVE_TIME = 1.2;
constexpr double FIRST_GATE_CAMERA_OFFSET = 50; // the camera shows a point below the first gate
constexpr double DISTANCE_FROM_ITEMS_TO_COINS = 40, DISTANCE_FROM_COINS_TO_KEY = 20;
constexpr double OPEN_GATE_DISPLAY_TIME = 1.2;
constexpr int LAST_LEVEL_WITH_REPORTED_REWARD_FLIGHTS = 3;

} // namespace

// `_areRewardsPending` can only be true if `_gameEnd` has a value. Other methods rely on this when
// they read `_gameEnd` after checking just the flag.
MapRewards::MapRewards(Map& map) : _map(map), _gameEnd(AutoPopController::current().gameEndData())
{
    // The rewards of the very first victory do not fly.
    _areRewardsPending = _gameEnd && !ItemsModel::current().lastCollectedItems().empty() &&
                         !AutoPopController::current().isFirstVictoryEver();
    listen(Context::dispatcher(), MapEvent::SHOW_COLLECTED_ITEM, &MapRewards::show);
}

// Counts the entries of the item list, not their amounts: 4 entries with 1 landed key give 3. The
// result is 0 for other zones, for rewards of a house, and once nothing is pending.
int MapRewards::chestKeysNotLandedYet(int zone) const
{
    const bool isHere =
        _areRewardsPending && _gameEnd->mode != "poi" && LevelsModel::current().getZone(_gameEnd->levelNo) == zone;
    // Until `show` runs, the items are still in the model; afterwards the model's list is empty
    // and the copy counts.
    const auto& items = _itemsToFly.empty() ? ItemsModel::current().lastCollectedItems() : _itemsToFly;
    return isHere ? static_cast<int>(items.size()) - _landedKeys : 0;
}

void MapRewards::landFlyingCoins()
{
    Awards::landAllCoinsAndLives();
}

void MapRewards::show()
{
    _queuePause = AutoPopController::current().pauseQueue();
    _itemsToFly = ItemsModel::current().lastCollectedItems(); // now including the items of the level's chests
    ItemsModel::current().cleanLastCollectedItems();
    // `_gameEnd` is a copy, so the rest of the show can still use it after this.
    AutoPopController::current().clearGameEndData();
    IMapControl* start = _gameEnd ? _map.node(_gameEnd->levelNo) : nullptr;
    if (auto* house = dynamic_cast<MapLevelPoi*>(start))
        house->clearPrompts();
    const std::vector<ItemFlight> all =
        start && _areRewardsPending ? createItemFlights(*start) : std::vector<ItemFlight>();
    // Nothing will land, so nothing may be held back any longer. The flag must be cleared before
    // the map updates, since the views ask for it, and before `flyCoins`, whose landing callback
    // releases the queue only if the flag is false.
    if (all.empty() && std::exchange(_areRewardsPending, false))
        _map.update(false);
    if (all.empty()) {
        if (start && coins() > 0)
            return flyCoins(*start);
        // Without a node to start from, the coins are credited without a flight.
        UserModel::current().landCoins(coins());
        later(NEXT_PANEL_DELAY, [this] { _queuePause.reset(); });
        return;
    }
    const Point rest = animateItemsToTargets(all, *start);
    // Coins and key are placed on the side of the items that faces the level. If the items rest at
    // x = 300 and the level is at 200, the coins go to 260 and the key to 240; with the level at
    // 400, they go to 340 and 360.
    const double side = start->x() < rest.x ? -1 : 1;
    if (coins() > 0)
        flyCoins(*start, rest + Point{DISTANCE_FROM_ITEMS_TO_COINS * side, 0});
    if (_gameEnd->mode != "poi")
        animateKeysToChest(*start, rest + Point{(DISTANCE_FROM_ITEMS_TO_COINS + DISTANCE_FROM_COINS_TO_KEY) * side, 0});
}

/// The coins for the victory and for its new stars.
int MapRewards::coins() const
{
    return _gameEnd ? GameModel::current().lastResult.totalAwardCoinsNo + _gameEnd->prize : 0;
}

IMapControl* MapRewards::findItemTarget(const std::string& item) const
{
    // Looks at each item, because items of an earlier level may fly together with the gate key that a house gives.
    if (item == ItemsModel::KEY)
        return _map.currentLock();
    const LevelsModel& levels = LevelsModel::current();
    // A result of 0 means that no house was found this way. The last house that uses the item is
    // then the target, so that the item can still fly.
    int house = levels.getPoiByNotCollectedItem(item, ItemsModel::current().getAmount(item));
    if (const std::vector<int> askers = levels.getPoisByItem(item); house == 0 && !askers.empty())
        house = askers.back();
    return _map.poi(house);
}

// Makes one flight for each piece, so two items with the amounts 2 and 1 give three flights. Items
// without a record or a target are skipped, so the result can be empty although items were won.
std::vector<MapRewards::ItemFlight> MapRewards::createItemFlights(const IMapControl& start) const
{
    std::vector<ItemFlight> all;
    for (const std::string& name : _itemsToFly) {
        const ItemVO* item = ItemsModel::current().getItem(name);
        IMapControl* target = findItemTarget(name);
        if (!item || !target)
            continue;
        const int amount = std::max(1, item->lastAmount); // `lastAmount` is 0 after the player record was loaded again
        const ItemFlight flight{name, amount, target, (target->pos() - start.pos()).length()};
        all.insert(all.end(), static_cast<size_t>(amount), flight);
    }
    // Nearest targets come first. `animateItemsToTargets` relies on the last flight being the
    // farthest, for the camera and for the final callback.
    std::ranges::stable_sort(all, {}, &ItemFlight::distance);
    return all;
}

/// Returns where the last item lands after its hop.
Point MapRewards::animateItemsToTargets(const std::vector<ItemFlight>& flights, const IMapControl& start)
{
    const std::string house = std::to_string(LevelsModel::current().getPoiLevel(start.levelNo()));
    const Hop hop(start);
    // The items wait longer if more coins are shown: 10 coin sprites add 1 second to the 1.7
    // seconds after the hop. The third item then starts 0.3 seconds after the first.
    const double wait =
        hop.duration() + ITEM_FLIGHT_DELAY + ITEM_FLIGHT_DELAY_PER_COIN * WonCoins::spriteCount(coins());
    double delay = wait;
    Point rest;
    for (size_t i = 0; i < flights.size(); ++i) {
        const ItemFlight& flight = flights[i];
        const bool isKey = flight.item == ItemsModel::KEY;
        const Ref<Image> icon = _map.layer().addChild(
            make<Image>(AssetsManager::current().getTexture("items/" + flight.item + (isKey ? house : ""))));
        delay = wait + DELAY_BETWEEN_ITEM_FLIGHTS * static_cast<double>(i);
        rest = hop.animate(*icon, DELAY_BETWEEN_ITEM_HOPS * static_cast<double>(i));
        // Several items may share a target, but it is listed once, so that `onAllItemsLanded`
        // finishes it once. A filled list also makes `hasItemsToFly` false.
        if (std::ranges::find(_flightTargets, flight.target) == _flightTargets.end())
            _flightTargets.push_back(flight.target);
        IMapControl::OnLanded onLanded;
        if (i + 1 == flights.size())
            onLanded = [this](bool isGate) { onAllItemsLanded(isGate); };
        flight.target->startItemsFlying(icon, isKey ? house : flight.item, flight.lastAmount, delay, onLanded);
    }
    _map.updatePois();
    _map.placeParcelsAndFriends(); // slots and signs have appeared, which should not be covered
    if (flights.size() > 1)
        later(delay, [this] { reportFunnelStep(FunnelController::FUNNEL_AFTER_LEVEL_X_ITEM_FLY_ANIM_START); });
    // `flights` must not be empty here; `show` returns earlier in that case.
    const ItemFlight& farthest = flights.back();
    const bool isFirstGate = farthest.target->isLock() && farthest.target->levelNo() == 1;
    // A target at a distance of 300 moves the camera there, while one at 200 leaves it at its
    // present centre.
    const Point look = farthest.distance > MAX_DISTANCE
                           ? farthest.target->pos() + Point{0, isFirstGate ? FIRST_GATE_CAMERA_OFFSET : 0}
                           : _map.sheet().getMapPos().center;
    _map.camera().focusLater(look, farthest.target->itemSlotsBounds(), delay + CAMERA_MOVE_DELAY, CAMERA_MOVE_TIME);
    return rest;
}

void MapRewards::flyCoins(const IMapControl& start, std::optional<Point> rest)
{
    reportFunnelStep(FunnelController::FUNNEL_AFTER_LEVEL_X_COINS_FLY_ANIM_START);
    _coins.fly(coins(), _map.layer(), start, rest);
    _coins.callWhenLanded([this] {
        reportFunnelStep(FunnelController::FUNNEL_AFTER_LEVEL_X_COINS_FLY_ANIM_FINISH);
        if (!_areRewardsPending) // otherwise panels wait until the items have landed, too
            _queuePause.reset();
    });
}

void MapRewards::animateKeysToChest(const IMapControl& start, Point rest)
{
    // Without an active chest no key appears, and `_landedKeys` stays as it is.
    MapChest* chest = _map.chest(start.zone());
    if (!chest || !chest->isActive())
        return;
    const Ref<Image> key = _map.layer().addChild(make<Image>(AssetsManager::current().getTexture("mapChestKey")));
    LayoutManager::scale(key.get(), "MapChest.key");
    const Hop hop(start);
    hop.animate(*key, 0.5, rest);
    later(hop.duration() + 0.2, [this, chest, key] {
        chest->startItemsFlying(key, "", static_cast<int>(_itemsToFly.size()), 0.1, [this](bool) { ++_landedKeys; });
    });
}

void MapRewards::onAllItemsLanded(bool isGate)
{
    _areRewardsPending = isGate; // until the panel of the opened gate is closed, the gate stays the current one
    reportFunnelStep(FunnelController::FUNNEL_AFTER_LEVEL_X_ITEM_FLY_ANIM_FINISH);
    double wait = 0;
    // The targets finish at the same time, so the longest duration counts: 0.3 and 0.8 seconds
    // give a wait of 0.8. The list is emptied for the next use.
    for (IMapControl* target : std::exchange(_flightTargets, {}))
        wait = std::max(wait, target->finishItemsFlying());
    later(wait, [this, isGate] { continueAfterItemsLanded(isGate); });
}

void MapRewards::continueAfterItemsLanded(bool isGate)
{
    // The pause now lives in this local variable and in the callbacks that copy it. If no callback
    // takes a copy, it ends when this method returns.
    const AutoPopController::QueuePause queuePause = std::move(_queuePause);
    const MapLock* lock = _map.currentLock();
    Map::savedState.change().lastPlayedPoi = 0;
    if (isGate && lock && UserModel::current().isLockOpened(lock->levelNo()))
        return Context::dispatcher().send(OpenPanelEvent::GATE_UNLOCK_PANEL,
                                          {.initObj = {lock->levelNo(), [this, map = Weak(&_map), queuePause] {
                                                           if (map)
                                                               showOpenGate(queuePause);
                                                       }}});
    _areRewardsPending = false;
    TutorialEvent landed = isGate ? TutorialEvent{.trigger = "flewToGate"} : TutorialEvent{.trigger = "flewToPoi"};
    // If another tutorial is shown, this one starts after it, and other panels need not wait for it.
    if (!TutorialsModel::isTutorialDisplayed())
        landed.callBack = [queuePause] {};
    // The empty callback above exists only to hold a copy of the pause for as long as the tutorial
    // keeps the callback.
    TutorialsModel::showTutorialForEvent(landed);
}

/// Shows how the gate opens. `queuePause` keeps other panels closed until the player has seen it.
void MapRewards::showOpenGate(const AutoPopController::QueuePause& queuePause)
{
    // Cleared before the update, so that the map no longer treats the gate as waiting for its key.
    _areRewardsPending = false;
    _map.update(false);
    // The callback does nothing; holding the pause until the timer has run is its whole purpose.
    later(OPEN_GATE_DISPLAY_TIME, [queuePause] {});
}

void MapRewards::reportFunnelStep(const char* step) const
{
    // `_gameEnd` must have a value. The callers ensure this, since flights need a start node,
    // which `show` only looks up for an existing game end.
    if (_gameEnd->levelNo <= LAST_LEVEL_WITH_REPORTED_REWARD_FLIGHTS)
        FunnelController::funnel(LangManager::current().setKeywords(step, _gameEnd->levelNo));
}
