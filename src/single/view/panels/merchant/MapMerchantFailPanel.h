#pragma once

#include "events/OpenPanelEvent.h"
#include "view/panels/merchant/MerchantEndPanel.h"

/// Tells the player that the merchant's time is over.
class MapMerchantFailPanel : public MerchantEndPanel {
public:
    using Init = MerchantFailInit;

    void createChildren() override;
};
