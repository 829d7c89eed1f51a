#pragma once

#include "base/Owner.h"
#include "base/Ref.h"
#include "base/Static.h"
#include "controller/AutoPopController.h"
#include "display/Geometry.h"
#include "model/vos/GameEndVO.h"

#include <optional>
#include <string>
#include <vector>

class Container;
class DisplayObject;
class IMapControl;
class Image;
class Map;

/// Shows what a victory has brought: items hop out of the level and fly to where they are needed, coins to their bar,
/// keys into the zone's chest. The player has all of it already; what is on its way is only not counted yet.
class MapRewards : public Owner {
public:
    // Pictures of coins, and what each is worth as far as these allow it.
    inline static Static<int> MAXIMUM_NUMBER_OF_COINS_FLY{20}, MINIMUM_NUMBER_OF_COINS_FLY{6},
        DEFAULT_COIN_FLY_VALUE{6};
    static constexpr double MAX_DISTANCE = 270; // of a flight that the camera does not follow

    explicit MapRewards(Map& map);

    /// What a zone's chest does not show yet.
    int keysUnderWay(int zone) const;
    /// Nobody knows yet which house they are for.
    bool hasItemsUnderWay() const { return _isUnderWay && _game->mode != "poi"; }
    bool hasGateKeysUnderWay() const { return _isUnderWay && _game->mode == "poi"; }
    bool areCoinsFlying() const;
    /// Coins that have not landed are there at once.
    void finish();

private:
    struct Flight {
        std::string item;
        int lastAmount = 0;
        IMapControl* target = nullptr;
        double distance = 0;
    };
    /// How high and how long things hop out of a level or a house.
    struct Hop;

    Map& _map;
    std::optional<GameEndVO> _game;  // whose rewards are under way
    std::vector<std::string> _items; // that fly; before, more may come out of the level's chests
    bool _isUnderWay = false;
    AutoPopController::Turn _turn; // while they fly
    std::vector<IMapControl*> _targets;
    Ref<Container> _atBar; // where the coins land; they fly in it

    void show();
    int coins() const;
    std::vector<Flight> flights(const IMapControl& start) const;
    IMapControl* targetOf(const std::string& item) const;
    Point flyItems(const std::vector<Flight>& flights, const IMapControl& start, int coins);
    void flyCoins(const IMapControl& start, Point landing, int icons);
    void flyKeys(const IMapControl& start, Point landing);
    Point hop(const Ref<DisplayObject>& icon, const IMapControl& start, double delay,
              std::optional<Point> landing = {});
    void splitCoin(const Ref<Image>& symbol, int icons);
    void flyCoin(const Ref<Image>& coin, double delay, int value, bool isLast);
    void onAllLanded(bool isGate);
    void settle(bool isGate);
    void showOpenGate(const AutoPopController::Turn& turn);
    void report(const char* step) const;
};
