#pragma once

#include "view/panels/merchant/MerchantEndPanel.h"

/// All parcels of the merchant are open.
class MapMerchantWinPanel : public MerchantEndPanel {
public:
    void createChildren() override;
};
