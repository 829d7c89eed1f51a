#pragma once

#include "view/bars/SaleBar.h"

/// The progressive sale, which needs the network.
class ProgressiveSaleBar : public SaleBar {
public:
    explicit ProgressiveSaleBar(OnChange onChange = {});
};
