#pragma once

#include "model/vos/RewardVO.h"
#include "view/components/RewardToolTip.h"

/// Shows what a reward of the endless levels contains.
class EglToolTip : public RewardToolTip {
public:
    explicit EglToolTip(const RewardVO& gift, const std::string& itemLayout = "SmallEglTooltipItem");
};
