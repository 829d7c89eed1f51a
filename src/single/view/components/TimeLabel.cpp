/*
 * Puts a plate and a text at the place that the map screen's layout names, and shows them only
 * while time is left.
 */
#include "view/components/TimeLabel.h"

#include "display/Image.h"
#include "managers/AssetsManager.h"
#include "ui/LayoutParts.h"
#include "utils/AlignUtil.h"
#include "utils/LayoutManager.h"
#include "utils/StringUtil.h"

TimeLabel::TimeLabel(const std::string& name)
{
    setTouchable(false);
    const Ref<Image> plate = addChild(make<Image>(AssetsManager::current().getTexture("timePlate")));
    const LayoutParts parts(*this, "MapScreen");
    AlignUtil::centerMiddle(LayoutManager::askRectangle(parts.key(name)), plate.get());
    _txtTime = parts.text(name, "");
    setVisible(false);
}

void TimeLabel::setTime(double seconds)
{
    // The visibility is also the state that `hasTime` reports, so nothing else should change it.
    setVisible(seconds > 0);
    _txtTime->setText(seconds > 0 ? StringUtil::formatTime(seconds) : "");
}
