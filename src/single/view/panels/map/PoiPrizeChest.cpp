#include "view/panels/map/PoiPrizeChest.h"

#include "managers/AssetsManager.h"
#include "tween/Tween.h"

void PoiPrizeChest::openKey(int keyNo, std::function<void()> callBack)
{
    constexpr double SEEN = 2.3; // seconds after the lid began to rise
    if (!openLid())
        return;
    rise(make<Image>(AssetsManager::current().getTexture("items/key" + std::to_string(keyNo))), 1);
    later(SEEN, std::move(callBack));
}
