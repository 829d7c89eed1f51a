#pragma once

#include "view/map/IMapControl.h"

#include <optional>

struct DecorVO;

/// A decoration on the map. It is grey as long as the gate to its zone is closed.
class MapDecor : public IMapControl {
public:
    explicit MapDecor(const DecorVO& decor);

    void update(bool isOpen);
    void addOccupiedAreas(OccupiedAreas& /*areas*/) const override {}
    int zone() const override { return _zone; }

private:
    const int _zone;
    std::optional<bool> _isOpen; // empty before the first update
};
