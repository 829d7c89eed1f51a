#pragma once

#include "view/panels/boosters/ConfirmBuyPanel.h"

/// Sells a booster that is bought once and never used up. Nothing opens this panel in this version.
class PermanentHelperPanel : public ConfirmBuyPanel {
public:
    using Init = HelperInit;

    void createChildren() override;

private:
    void onBuy();
};
