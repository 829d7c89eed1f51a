#pragma once

#include "view/components/EglToolTip.h"

/// Shows what a parcel of the merchant contains.
class MerchantToolTip : public EglToolTip {
public:
    explicit MerchantToolTip(const RewardVO& reward) : EglToolTip(reward, "SmallMerchantTooltipItem") {}
};
