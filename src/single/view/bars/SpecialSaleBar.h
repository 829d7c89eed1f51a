#pragma once

#include "view/bars/SaleBar.h"

/// The special deal that follows a purchase.
class SpecialSaleBar : public SaleBar {
public:
    explicit SpecialSaleBar(OnChange onChange = {});
};
