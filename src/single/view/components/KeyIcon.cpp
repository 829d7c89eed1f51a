/*
 * Shows a picture inside a container and turns it into a shape of one colour in two layers. The
 * filter on the picture whitens it, and the tint on the container then colours the result. A new
 * icon has neither until `setWon` is called.
 */
#include "view/components/KeyIcon.h"

#include "display/ColorFilter.h"
#include "managers/AssetsManager.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"

// `_silhouette` must stay declared before `_picture`, which is added to it here.
KeyIcon::KeyIcon(const std::string& layoutKey, const std::string& texture)
    : _silhouette(addChild(make<Container>())),
      _picture(_silhouette->addChild(make<Image>(AssetsManager::current().getTexture(texture))))
{
    AlignUtil::fit(LayoutManager::askRectangle(layoutKey), _picture.get(), {.shrinkOnly = false});
    setTouchable(false);
}

void KeyIcon::setWon(bool isWon)
{
    constexpr Color BROWN = 0x663300;
    if (isWon) {
        DisplayUtil::clearFilter(*_picture);
        DisplayUtil::clearFilter(*_silhouette);
    } else {
        const Ref<ColorFilter> white = make<ColorFilter>();
        white->setContrast(-1);
        white->setBrightness(0.5);
        _picture->setFilter(white);
        DisplayUtil::tint(*_silhouette, BROWN);
    }
}
