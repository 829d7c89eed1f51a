#pragma once

#include "view/map/IMapControl.h"

struct DecorVO;

/// A decoration. It is grey until the player has reached its zone.
class MapDecor : public IMapControl {
public:
    explicit MapDecor(const DecorVO& decor);

    void update();
    void addRooms(MapRooms& /*rooms*/) const override {}
    int zone() const override { return _zone; }

private:
    const int _zone;
};
