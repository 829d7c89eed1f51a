/*
 * Draws a reward as an icon over a support picture, with its amount as a text.
 */
#include "view/components/LiveOpRewardItem.h"

#include "managers/AssetsManager.h"
#include "ui/LayoutParts.h"
#include "utils/AlignUtil.h"
#include "utils/LayoutManager.h"
#include "view/components/LiveOpReward.h"

LiveOpRewardItem::LiveOpRewardItem(const LiveOpReward& reward)
{
    // Indexed by the value of the enum, so the order must match: `LIVES` is 1 and gets 1.2. A new
    // kind needs an entry here.
    constexpr double ICON_SCALES[] = {1.4, 1.2, 0.95, 1.2}; // one for each `LiveOpReward::Kind`
    constexpr double HEART_OFFSET = 3, TEXT_MARGIN = 5;
    const LayoutParts parts(*this, "SaleHelperItem");
    parts.image("support", "panels/itemsSupport");
    const Ref<Image> icon = addChild(make<Image>(AssetsManager::current().getTexture(reward.icon)));
    AlignUtil::fit(LayoutManager::askRectangle(parts.key("icon")), icon.get(),
                   {.shrinkOnly = false,
                    .differencePercentage = ICON_SCALES[reward.kind],
                    .offsets = {reward.kind == LiveOpReward::LIVES ? -HEART_OFFSET : 0, 0}});
    const Ref<TextField> amount = parts.text("txtAmount", reward.amount);
    // Widens the field evenly on both sides: one from 20 to 80 then reaches from 15 to 85.
    amount->setX(amount->x() - TEXT_MARGIN);
    amount->setWidth(amount->width() + 2 * TEXT_MARGIN);
}
