#pragma once

#include "view/panels/boosters/ConfirmBuyPanel.h"

/// Lets the player buy an item that a house needs, or look for it in the levels. Nothing opens this panel in this
/// version.
class FindPoiItem : public ConfirmBuyPanel {
public:
    using Init = FindItemInit;

    void createChildren() override;

private:
    FindItemInit _wantedItem;
    int _missingAmount = 0;

    void onFindButton();
    void onBuyButton();
    void onItemBought();
};
