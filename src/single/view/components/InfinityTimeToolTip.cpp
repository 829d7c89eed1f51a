#include "view/components/InfinityTimeToolTip.h"

#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "ui/LayoutParts.h"

InfinityTimeToolTip::InfinityTimeToolTip()
{
    addChild(make<Image>(AssetsManager::current().getTexture("infinityTimeTooltipSupport")));
    _label = LayoutParts(*this, "ToolTipInfinityTime").text("label", "");
    setTouchable(false);
}

void InfinityTimeToolTip::setLabel(std::string_view key)
{
    _label->setText(LangManager::current().getLang(key));
}
