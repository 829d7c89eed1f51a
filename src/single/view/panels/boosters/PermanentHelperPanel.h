#pragma once

#include "view/panels/boosters/ConfirmBuyPanel.h"

/// Sells a booster that is bought once and stays. Nothing opens it in this version.
class PermanentHelperPanel : public ConfirmBuyPanel {
public:
    using Init = HelperInit;

    void createChildren() override;

private:
    void onBuy();
};
