#pragma once

#include "records/ProductVO.h"
#include "view/panels/store/StoreItem.h"

/// A package of coins or cash that is sold for money. `no` chooses the icon, from 1 for the smallest amount.
class CurrencyItem : public StoreItem {
public:
    CurrencyItem(int no, const ProductVO& product, const std::string& currency);

    void update() override;
    /// Adds the ribbon "bestValue" or "goodValue" below the price.
    void setTag(const std::string& tagId);
    /// Shows the guide of the current map, who looks over the row.
    void showMascot();

private:
    Ref<DisplayObject> _txtCurrency;
};
