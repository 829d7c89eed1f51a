#include "view/components/LiveOpToolTip.h"

#include "view/components/LiveOpReward.h"

LiveOpToolTip::LiveOpToolTip(const Value& rewards) : RewardToolTip(60, 6)
{
    constexpr double SIZES[] = {1, 0.9, 0.8, 0.8}; // by the kind of reward
    for (const LiveOpReward& reward : LiveOpReward::all(rewards))
        add(make<SmallEglTooltipItem>(reward.icon, reward.amount, SIZES[reward.kind],
                                      reward.kind == LiveOpReward::ENERGY ? Point{0, 2} : Point()));
}
