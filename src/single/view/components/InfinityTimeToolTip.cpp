/*
 * Lays an empty text field over a background picture; `setLabel` fills it later with a translated
 * text.
 */
#include "view/components/InfinityTimeToolTip.h"

#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "ui/LayoutParts.h"

InfinityTimeToolTip::InfinityTimeToolTip()
{
    addChild(make<Image>(AssetsManager::current().getTexture("infinityTimeTooltipSupport")));
    _txtLabel = LayoutParts(*this, "ToolTipInfinityTime").text("label", "");
    // The label takes no touches itself.
    setTouchable(false);
}

void InfinityTimeToolTip::setLabel(std::string_view key)
{
    _txtLabel->setText(LangManager::current().getLang(key));
}
