#pragma once

#include "view/bars/SaleBar.h"

/// The map's button for the progressive sale, which offers coins, lives and boosters at a reduced price. Hidden while
/// the device is offline.
class ProgressiveSaleBar : public SaleBar {
public:
    explicit ProgressiveSaleBar(OnChange onChange = {});
};
