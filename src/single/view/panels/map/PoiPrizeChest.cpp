#include "view/panels/map/PoiPrizeChest.h"

#include "managers/AssetsManager.h"
#include "tween/Tween.h"

void PoiPrizeChest::openAndShowKey(int keyNo, std::function<void()> callBack)
{
    constexpr double KEY_DISPLAY_TIME = 2.3; // seconds from the opening of the lid until the player has seen the key
    if (!tryToOpenLid())
        return;
    raiseIcon(make<Image>(AssetsManager::current().getTexture("items/key" + std::to_string(keyNo))), 1);
    later(KEY_DISPLAY_TIME, std::move(callBack));
}
