/*
 * Fills the tooltip with an item for each reward that `LiveOpReward::all` returns, in the same
 * order.
 */
#include "view/components/LiveOpToolTip.h"

#include "view/components/LiveOpReward.h"

LiveOpToolTip::LiveOpToolTip(const Value& rewards) : RewardToolTip(60, 6)
{
    // `ENERGY` is 2, so it gets 0.8.
    constexpr double ICON_SCALES[] = {1, 0.9, 0.8, 0.8}; // one for each `LiveOpReward::Kind`
    for (const LiveOpReward& reward : LiveOpReward::all(rewards))
        add(make<SmallEglTooltipItem>(reward.icon, reward.amount, ICON_SCALES[reward.kind],
                                      reward.kind == LiveOpReward::ENERGY ? Point{0, 2} : Point()));
}
