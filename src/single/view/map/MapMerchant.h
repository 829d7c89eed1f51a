#pragma once

#include "base/Owner.h"
#include "base/Ref.h"
#include "display/Geometry.h"

#include <map>

class Map;
class MapLevel;
class MapRooms;
class MerchantGift;
struct MerchantEvent;

/// The merchant's parcels on the map, each beside its level. A level that can't be played yet shows grey what waits
/// there.
class MapMerchant : public Owner {
public:
    explicit MapMerchant(Map& map);
    ~MapMerchant() override;

    /// Once the levels are as the player's record has them.
    void update();
    /// New ones come to where they hide little, beside what stands there already.
    void placeParcels(MapRooms& rooms);
    /// They hang where they hide the least.
    void placeTimes(MapRooms& rooms) const;

private:
    Map& _map;
    std::map<int, Ref<MerchantGift>> _gifts; // by their levels
    std::map<int, Point> _places;            // of those that have come, seen from their levels
    int _handedOver = 0;                     // the level whose parcel lies on the panel that opens it
    bool _isMapThere = false;                // what comes now is seen to come

    int parcelOf(int levelNo) const;
    Matrix placeOf(int levelNo) const;
    Point freestPlace(int levelNo, MapRooms rooms) const;
    void addGift(MapLevel& level, int parcel);
    void removeGift(int levelNo);
    void refresh();

    void onAccepted();
    void onTime();
    void onReward(const MerchantEvent& event);
    void handOver(int levelNo);
};
