#pragma once

#include "records/ProductVO.h"
#include "view/panels/store/StoreItem.h"

/// A package of lives that is sold for coins. Grey if it would bring nothing now. `no` chooses the picture.
class LifeItem : public StoreItem {
public:
    LifeItem(int no, const ProductVO& product);

    void update() override;

protected:
    TextField* setPriceText(const std::string& price) override;

private:
    Ref<TextField> _txtCost;
};
