/*
 * Turns a reward into a series of tooltip items, a picture with an amount: unlimited lives, lives,
 * coins, then the helpers. The first three are left out when their amount is not above 0, while a
 * helper listed in the reward is shown whatever its amount.
 */
#include "view/components/EglToolTip.h"

#include "model/LivesModel.h"

EglToolTip::EglToolTip(const RewardVO& gift, const std::string& itemLayout) : RewardToolTip(55, 13)
{
    const auto show = [&](const std::string& texture, const std::string& amount, double factor, Point offset = {}) {
        add(make<SmallEglTooltipItem>(texture, amount, factor, offset, itemLayout));
    };
    if (gift.unlimitedLives > 0)
        show("icons/lives2", LivesModel::getTimeForLives(gift.unlimitedLives), 1.3, {0, -2});
    if (gift.lives > 0)
        show("icons/livesIcon", "x" + std::to_string(gift.lives), 0.9, {0, -2});
    if (gift.coins > 0)
        show("icons/coins3", std::to_string(gift.coins), 1);
    for (const auto& [name, amount] : gift.helpers)
        show("helpers/" + name + "SmallIcon", std::to_string(amount), name == "undo" ? 0.9 : 1);
}
