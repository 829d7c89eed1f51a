#pragma once

#include "view/panels/map/PoiPanel.h"

/// A point of interest that is finished: all is there, and the key is won.
class PoiCompletePanel : public PoiPanel {
public:
    void createChildren() override;
};
