#pragma once

#include "view/panels/merchant/MerchantEndPanel.h"

/// Tells the player that he has opened all of the merchant's parcels.
class MapMerchantWinPanel : public MerchantEndPanel {
public:
    void createChildren() override;
};
