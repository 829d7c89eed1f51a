#include "view/components/TutorialScreen.h"

#include "app/Renderer.h"
#include "display/Shape.h"
#include "gpu/Gpu.h"
#include "managers/AssetsManager.h"
#include "systems/board/BoardConfig.h"
#include "utils/AlignUtil.h"

#include <algorithm>

namespace {

/// As the device shows it, so that the edge of a tile is as sharp as the tile.
double pixelsPerUnit()
{
    constexpr double FINEST = 2;
    return std::clamp(Renderer::current().viewport().width / AlignUtil::STAGE_WIDTH, 1.0, FINEST);
}

/// A little less than the tile, so that no light line remains around it.
Ref<DisplayObject> tile(const char* texture, const Rect& place, Point less)
{
    const Ref<Image> image = make<Image>(AssetsManager::current().getTexture(texture));
    image->setPosition(place.x, place.y);
    image->setScaleX(place.width / BoardConfig::TILE_WIDTH - less.x);
    image->setScaleY(place.height / BoardConfig::TILE_HEIGHT - less.y);
    return image;
}

} // namespace

TutorialScreen::TutorialScreen(double alpha)
    : _alpha(alpha), _picture(make<RenderTexture>(AlignUtil::STAGE_WIDTH, AlignUtil::STAGE_HEIGHT, pixelsPerUnit()))
{
    _picture->clear(0, _alpha);
    setTexture(_picture);
    listen(Gpu::current(), GpuEvent::TEXTURES_BACK, &TutorialScreen::onTexturesBack);
}

void TutorialScreen::cutOut(const BubbleVO& bubble)
{
    _holes.push_back(bubble);
    erase(bubble);
}

void TutorialScreen::erase(const BubbleVO& hole)
{
    const Ref<Shape> shape = make<Shape>();
    switch (hole.type) {
    case BubbleVO::Type::ELLIPSE:
        shape->ellipse(hole.place);
        break;
    case BubbleVO::Type::ROUND_RECT:
        shape->roundedRectangle(hole.place, hole.rectRadius);
        break;
    case BubbleVO::Type::RECT:
        shape->rectangle(hole.place);
        break;
    case BubbleVO::Type::TILE:
        return _picture->erase(*tile("tovels/bg", hole.place, {0.01, 0.01}));
    case BubbleVO::Type::TILE_SIMPLE:
        return _picture->erase(*tile("tovels/bgSimple", hole.place, {0.02, 0.04}));
    }
    shape->setRotation(hole.rotation);
    _picture->erase(*shape);
}

void TutorialScreen::onTexturesBack()
{
    _picture->clear(0, _alpha);
    for (const BubbleVO& hole : _holes)
        erase(hole);
}

bool TutorialScreen::isInBubble(Point place) const
{
    return std::ranges::any_of(bubbles, [place](const BubbleVO& bubble) { return bubble.contains(place); });
}

DisplayObject* TutorialScreen::hitTest(Point local)
{
    return isInBubble(local) ? nullptr : Image::hitTest(local);
}
