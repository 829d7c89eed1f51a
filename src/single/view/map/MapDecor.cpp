#include "view/map/MapDecor.h"

#include "display/Image.h"
#include "managers/AssetsManager.h"
#include "records/MapVOs.h"
#include "tween/Tween.h"
#include "utils/DisplayUtil.h"
#include "view/map/MapLock.h"

MapDecor::MapDecor(const DecorVO& decor) : _zone(decor.zone)
{
    addChild(make<Image>(AssetsManager::current().getTexture("decor" + std::to_string(decor.decorNo))));
    setTouchable(false);
    setPosition(decor.pos);
}

/// The colours fade in while the gate opens. If the gate was open from the beginning, nothing is animated.
void MapDecor::update(bool isOpen)
{
    const std::optional<bool> before = std::exchange(_isOpen, isOpen);
    if (before == isOpen)
        return;
    if (!isOpen)
        DisplayUtil::greyOut(*this);
    else if (before)
        later(MapLock::DOOR_FADE_DELAY, [this] {
            DisplayUtil::greyOut(*this, MapLock::DOOR_FADE_TIME, 0, 0, [this] { DisplayUtil::clearFilter(*this); });
        });
}
