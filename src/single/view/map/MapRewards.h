#pragma once

#include "controller/AutoPopController.h"
#include "records/GameEndVO.h"
#include "view/map/WonCoins.h"

#include <optional>
#include <string>
#include <vector>

class IMapControl;
class Map;

/// Shows what a victory has brought: items hop out of the level and fly to the houses that need them, coins fly to
/// their bar, and keys into the zone's chest. The player owns everything already, but the views do not count it until
/// it has landed.
class MapRewards : public Owner {
public:
    static constexpr double MAX_DISTANCE = 270; // the camera follows longer flights

    explicit MapRewards(Map& map);

    /// How many of the zone's keys have not landed in its chest yet.
    int chestKeysNotLandedYet(int zone) const;
    /// Items were won, but do not fly yet.
    bool hasItemsToFly() const { return _areRewardsPending && _flightTargets.empty() && _gameEnd->mode != "poi"; }
    /// A key for a gate was won and has not landed yet.
    bool hasPendingGateKey() const { return _areRewardsPending && _gameEnd->mode == "poi"; }
    bool areCoinsFlying() const { return _coins.areFlying(); }
    /// Makes the bars count coins at once that are still flying.
    void landFlyingCoins();

private:
    struct ItemFlight {
        std::string item;
        int lastAmount = 0;
        IMapControl* target = nullptr;
        double distance = 0;
    };

    Map& _map;
    std::optional<GameEndVO> _gameEnd; // the end of the attempt whose rewards are shown
    // Only filled when the flight starts, because the level's chests may add items until then.
    std::vector<std::string> _itemsToFly;
    int _landedKeys = 0; // chest keys of this victory that have landed in the zone's chest
    bool _areRewardsPending = false;
    AutoPopController::QueuePause _queuePause; // held while rewards fly, so that no panel opens
    std::vector<IMapControl*> _flightTargets;
    WonCoins _coins;

    void show();
    int coins() const;
    std::vector<ItemFlight> createItemFlights(const IMapControl& start) const;
    IMapControl* findItemTarget(const std::string& item) const;
    Point animateItemsToTargets(const std::vector<ItemFlight>& flights, const IMapControl& start);
    void flyCoins(const IMapControl& start, std::optional<Point> rest = {});
    void animateKeysToChest(const IMapControl& start, Point rest);
    void onAllItemsLanded(bool isGate);
    void continueAfterItemsLanded(bool isGate);
    void showOpenGate(const AutoPopController::QueuePause& queuePause);
    void reportFunnelStep(const char* step) const;
};
