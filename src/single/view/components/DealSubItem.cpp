/*
 * Shows one benefit as an icon with a description into which the quantity is inserted.
 */
#include "view/components/DealSubItem.h"

#include "managers/LangManager.h"
#include "ui/LayoutParts.h"

DealSubItem::DealSubItem(const SubscriptionAwardVO& benefit)
{
    const LayoutParts parts(*this, "DealSubItem");
    parts.fittedImage("icon", "panels/subIcon" + benefit.name);
    parts.text("txtDescription", LangManager::current().getLang(benefit.description, benefit.quantity));
    // Only the victory coins get a multiplier badge, such as "x2" for a quantity of 2.
    if (benefit.id != SubscriptionAwardVO::VICTORY_COINS_ID)
        return;
    parts.image("supportMultiplier", "panels/supportMultiplier");
    parts.text("txtMultiplier", "x" + std::to_string(benefit.quantity));
}
