#pragma once

#include "model/vos/ProductVO.h"
#include "view/panels/store/StoreItem.h"

/// Lives for coins. A package that would bring nothing now is grey. The number is that of its picture.
class LifeItem : public StoreItem {
public:
    LifeItem(int no, const ProductVO& product);

    void update() override;

protected:
    TextField* writePrice(const std::string& price) override;

private:
    Ref<TextField> _txtCost; // beside a coin
};
