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

/// Shows the merchant's parcels on the map, each beside its level. Levels with a parcel are visible even if they can't
/// be played yet; those are grey.
class MapMerchant : public Owner {
public:
    explicit MapMerchant(Map& map);
    ~MapMerchant() override;

    /// Adds and removes parcels. Has to be called after the levels were updated.
    void update();
    /// Finds positions for new parcels where they cover little, and adds all parcels to the occupied areas.
    void placeParcels(MapRooms& areas);
    /// Shows the remaining time beside each parcel, where it covers least.
    void placeTimes(MapRooms& areas) const;

private:
    Map& _map;
    std::map<int, Ref<MerchantGift>> _gifts; // by level
    std::map<int, Point> _places;            // of the parcels, by level and relative to it
    int _handedOver = 0;                     // the level whose parcel is being opened on a panel
    bool _isMapThere = false;                // false until the first update; later parcels fade in

    int parcelOf(int levelNo) const;
    Matrix placeOf(int levelNo) const;
    Point freestPlace(int levelNo, MapRooms areas) const;
    void addGift(MapLevel& level, int parcel);
    void removeGift(int levelNo);
    void refresh();

    void onAccepted();
    void onTime();
    void onReward(const MerchantEvent& event);
    void handOver(int levelNo);
};
