#pragma once

#include "view/panels/map/PoiPanel.h"

/// Shown for a house that the player has won: all its items are found, and its key is won.
class PoiCompletePanel : public PoiPanel {
public:
    void createChildren() override;
};
