#include "view/panels/map/PoiPrizeChest.h"

#include "managers/AssetsManager.h"
#include "tween/Tween.h"
#include "utils/LayoutManager.h"

void PoiPrizeChest::openKey(int keyNo, std::function<void()> callBack)
{
    constexpr double SEEN = 2.3; // seconds after the lid began to rise
    if (!openLid())
        return;
    const Ref<Image> key = make<Image>(AssetsManager::current().getTexture("items/key" + std::to_string(keyNo)));
    const Rect room = LayoutManager::askRectangle("PossibleItem.icon");
    rise(key, std::min(room.width / key->width(), room.height / key->height()));
    later(SEEN, std::move(callBack));
}
