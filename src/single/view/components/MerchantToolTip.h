#pragma once

#include "view/components/EglToolTip.h"

/// What one of the merchant's parcels holds.
class MerchantToolTip : public EglToolTip {
public:
    explicit MerchantToolTip(const RewardVO& reward) : EglToolTip(reward, "SmallMerchantTooltipItem") {}
};
