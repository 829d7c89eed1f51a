#pragma once

#include "ui/Panel.h"

/// Tells what a zone's chest on the map is, and what fills it.
class MapChestsPanel : public Panel {
public:
    MapChestsPanel() { offsets = Point{5, 5}; }

    void createChildren() override;
};
