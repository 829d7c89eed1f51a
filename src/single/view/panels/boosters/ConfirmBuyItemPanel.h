#pragma once

#include "view/panels/boosters/ConfirmBuyPanel.h"

/// Asks before an item is bought, such as unlimited time for a house.
class ConfirmBuyItemPanel : public ConfirmBuyPanel {
public:
    void createChildren() override;

private:
    void onBuy();
};
