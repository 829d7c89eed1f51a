#include "view/map/MapDecor.h"

#include "display/Image.h"
#include "managers/AssetsManager.h"
#include "model/vos/MapVOs.h"
#include "utils/DisplayUtil.h"

MapDecor::MapDecor(const DecorVO& decor) : _zone(decor.zone)
{
    addChild(make<Image>(AssetsManager::current().getTexture("decor" + std::to_string(decor.decorNo))));
    setTouchable(false);
    setPosition(decor.pos);
}

void MapDecor::update(bool isOpen)
{
    if (isOpen)
        DisplayUtil::clearFilter(*this);
    else
        DisplayUtil::greyOut(*this);
}
