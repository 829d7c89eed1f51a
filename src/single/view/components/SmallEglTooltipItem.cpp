/*
 * Shows a texture with its amount as text, both placed by one layout; a layout passed by the
 * caller has to contain the parts `icon` and `txtAmount`.
 */
#include "view/components/SmallEglTooltipItem.h"

#include "managers/AssetsManager.h"
#include "ui/LayoutParts.h"
#include "utils/AlignUtil.h"
#include "utils/LayoutManager.h"

SmallEglTooltipItem::SmallEglTooltipItem(const std::string& texture, const std::string& amount, double factor,
                                         Point offset, const std::string& layout)
{
    const LayoutParts parts(*this, layout);
    const Ref<Image> icon = addChild(make<Image>(AssetsManager::current().getTexture(texture)));
    // The picture may also grow to fill its bounds, because `shrinkOnly` is off.
    AlignUtil::fit(LayoutManager::askRectangle(parts.key("icon")), icon.get(),
                   {.shrinkOnly = false, .differencePercentage = factor, .offsets = offset});
    parts.text("txtAmount", amount);
}
