#pragma once

#include "view/panels/boosters/ConfirmBuyPanel.h"

/// An item that a house still lacks can be bought, or looked for. Nothing opens it in this version.
class FindPoiItem : public ConfirmBuyPanel {
public:
    using Init = FindItemInit;

    void createChildren() override;

private:
    FindItemInit _wanted;
    int _missing = 0;

    void onFind();
    void onBuy();
    void onBought();
};
