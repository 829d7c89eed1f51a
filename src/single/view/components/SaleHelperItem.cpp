/*
 * Builds a card of a support, a helper's picture and an amount such as "x3", added from back to
 * front.
 */
#include "view/components/SaleHelperItem.h"

#include "ui/LayoutParts.h"

SaleHelperItem::SaleHelperItem(const std::string& helper, int amount)
{
    const LayoutParts parts(*this, "SaleHelperItem");
    parts.image("support", "panels/itemsSupport");
    parts.fittedImage("icon", "helpers/" + helper + "SmallIcon");
    parts.text("txtAmount", "x" + std::to_string(amount));
}
