#pragma once

#include "view/bars/SaleBar.h"

/// The map's button for the special sale that is offered after a purchase.
class SpecialSaleBar : public SaleBar {
public:
    explicit SpecialSaleBar(OnChange onChange = {});
};
