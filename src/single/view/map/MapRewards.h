#pragma once

#include "controller/AutoPopController.h"
#include "model/vos/GameEndVO.h"
#include "view/map/WonCoins.h"

#include <optional>
#include <string>
#include <vector>

class IMapControl;
class Map;

/// Shows what a victory has brought: items hop out of the level and fly to where they are needed, coins to their bar,
/// keys into the zone's chest. The player has all of it already; what is on its way is only not counted yet.
class MapRewards : public Owner {
public:
    static constexpr double MAX_DISTANCE = 270; // of a flight that the camera does not follow

    explicit MapRewards(Map& map);

    /// What a zone's chest does not show yet.
    int keysUnderWay(int zone) const;
    /// Nobody knows yet which house they are for.
    bool hasItemsUnderWay() const { return _isUnderWay && _targets.empty() && _game->mode != "poi"; }
    bool hasGateKeysUnderWay() const { return _isUnderWay && _game->mode == "poi"; }
    bool areCoinsFlying() const { return _coins.areFlying(); }
    /// Coins that have not landed are there at once.
    void finish();

private:
    struct Flight {
        std::string item;
        int lastAmount = 0;
        IMapControl* target = nullptr;
        double distance = 0;
    };

    Map& _map;
    std::optional<GameEndVO> _game;  // whose rewards are under way
    std::vector<std::string> _items; // that fly; before, more may come out of the level's chests
    int _landedKeys = 0;             // in the chest
    bool _isUnderWay = false;
    AutoPopController::Turn _turn; // while they fly
    std::vector<IMapControl*> _targets;
    WonCoins _coins;

    void show();
    int coins() const;
    std::vector<Flight> flights(const IMapControl& start) const;
    IMapControl* targetOf(const std::string& item) const;
    Point flyItems(const std::vector<Flight>& flights, const IMapControl& start);
    void flyCoins(const IMapControl& start, std::optional<Point> rest = {});
    void flyKeys(const IMapControl& start, Point rest);
    void onAllLanded(bool isGate);
    void settle(bool isGate);
    void showOpenGate(const AutoPopController::Turn& turn);
    void report(const char* step) const;
};
