#pragma once

#include "base/Owner.h"
#include "base/Ref.h"
#include "display/Geometry.h"

#include <map>

class Map;
class MapLevel;
class OccupiedAreas;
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
    void placeParcels(OccupiedAreas& areas);
    /// Shows the remaining time beside each parcel, where it covers least.
    void placeTimeLabels(OccupiedAreas& areas) const;

private:
    Map& _map;
    std::map<int, Ref<MerchantGift>> _parcels; // by level number
    std::map<int, Point> _parcelPositions;     // by level number; relative to the level
    int _openingParcelLevelNo = 0;             // the level whose parcel is being opened on a panel
    bool _wasMapUpdated = false;               // false until the first update; parcels that are added later fade in

    int parcelNumber(int levelNo) const;
    Matrix parcelMatrix(int levelNo) const;
    Point findParcelPosition(int levelNo, OccupiedAreas areas) const;
    void addParcel(MapLevel& level, int parcel);
    void removeParcel(int levelNo);
    void updateMap();

    void onMerchantAccepted();
    void onTimerUpdate();
    void onRewardAnimation(const MerchantEvent& event);
    void moveParcelToPanel(int levelNo);
};
