#pragma once

#include "ui/Panel.h"

/// Explains what the treasure of a zone is, and how it is filled.
class MapChestsPanel : public Panel {
public:
    MapChestsPanel() { offsets = Point{5, 5}; }

    void createChildren() override;
};
