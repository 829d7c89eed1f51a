#pragma once

#include "model/vos/ProductVO.h"
#include "view/panels/store/StoreItem.h"

/// Coins, or cash, for money. The number tells which heap it shows, from 1.
class CurrencyItem : public StoreItem {
public:
    CurrencyItem(int no, const ProductVO& product, const std::string& currency);

    void update() override;
    /// "bestValue" or "goodValue", below the price.
    void setTag(const std::string& tagId);
    /// The character of the map looks over the row.
    void showMascot();

private:
    Ref<DisplayObject> _txtCurrency;
};
