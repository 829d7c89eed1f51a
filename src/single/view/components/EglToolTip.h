#pragma once

#include "model/vos/RewardVO.h"
#include "view/components/RewardToolTip.h"

/// What a gift of the endless loop holds.
class EglToolTip : public RewardToolTip {
public:
    explicit EglToolTip(const RewardVO& gift, const std::string& itemLayout = "SmallEglTooltipItem");
};
