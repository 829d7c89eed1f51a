#pragma once

#include "view/panels/store/OfferPanel.h"

/// The welcome pack: coins and lives for a small price.
class SalePanel : public OfferPanel {
public:
    void createChildren() override;

private:
    Ref<TextField> _txtOldPrice;
    Ref<Image> _oldPriceStrikeLine;

    void createGoods(const LayoutParts& parts);
    void showOldPrice();
};
