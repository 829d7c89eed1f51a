/*
 * Fills a render texture with darkness and erases the highlighted shapes from it. The shapes are
 * also kept in `_highlights`, because the texture has to be drawn again after the GPU has restored
 * its textures. Touches do not depend on these shapes: `hitTest` reads only the public `bubbles`,
 * so a highlighted area lets touches through only if it is listed there too.
 */
#include "view/components/TutorialScreen.h"

#include "app/Renderer.h"
#include "display/Container.h"
#include "display/Shape.h"
#include "gpu/Gpu.h"
#include "systems/board/BoardConfig.h"
#include "utils/AlignUtil.h"

#include <algorithm>

namespace {

constexpr double CORNER_RADIUS_PER_TILE_WIDTH = 0.14;

/// The resolution of the screen, so that highlighted tiles have sharp edges.
double pixelsPerStageUnit()
{
    constexpr double MAX_PIXELS_PER_UNIT = 2;
    // A viewport three times as wide as the stage still gets 2 pixels per unit, and one narrower
    // than the stage gets 1.
    return std::clamp(Renderer::current().viewport().width / AlignUtil::STAGE_WIDTH, 1.0, MAX_PIXELS_PER_UNIT);
}

/// The front of a tile without its thick edge, which neighbouring tiles cover.
Rect tileFaceBounds(const Rect& tile)
{
    constexpr double FACE_TO_TILE_WIDTH = 2 * BoardConfig::CELL_WIDTH / BoardConfig::TILE_WIDTH;
    constexpr double FACE_TO_TILE_HEIGHT = 2 * BoardConfig::CELL_HEIGHT / BoardConfig::TILE_HEIGHT;
    return {tile.x, tile.y, tile.width * FACE_TO_TILE_WIDTH, tile.height * FACE_TO_TILE_HEIGHT};
}

} // namespace

TutorialScreen::TutorialScreen(double alpha)
    : _overlayAlpha(alpha),
      _darkOverlay(make<RenderTexture>(AlignUtil::STAGE_WIDTH, AlignUtil::STAGE_HEIGHT, pixelsPerStageUnit()))
{
    _darkOverlay->clear(0, _overlayAlpha);
    setTexture(_darkOverlay);
    listen(Gpu::current(), GpuEvent::TEXTURES_RESTORED, &TutorialScreen::redrawHighlights);
}

void TutorialScreen::addHighlight(const BubbleVO& bubble)
{
    _highlights.push_back(bubble);
    eraseAreaFromOverlay(bubble);
}

void TutorialScreen::eraseAreaFromOverlay(const BubbleVO& hole)
{
    // An object is erased with its own picture instead of a shape. If its target is gone, the area
    // stays dark.
    if (hole.type == BubbleVO::Type::OBJECT)
        return hole.target ? eraseObjectFromOverlay(*hole.target.get()) : void();
    const Ref<Shape> shape = make<Shape>();
    switch (hole.type) {
    case BubbleVO::Type::OBJECT:
        break;
    case BubbleVO::Type::ELLIPSE:
        shape->addEllipse(hole.bounds);
        break;
    case BubbleVO::Type::ROUND_RECT:
        shape->addRoundedRectangle(hole.bounds, hole.rectRadius);
        break;
    case BubbleVO::Type::RECT:
        shape->addRectangle(hole.bounds);
        break;
    case BubbleVO::Type::TILE:
    case BubbleVO::Type::TILE_SIMPLE:
        shape->addRoundedRectangle(tileFaceBounds(hole.bounds), CORNER_RADIUS_PER_TILE_WIDTH * hole.bounds.width);
        break;
    }
    shape->setRotation(hole.rotation);
    _darkOverlay->erase(*shape);
}

/// Cuts the view's shape out of the darkness, as if the view were fully visible, even if it is still fading in.
void TutorialScreen::eraseObjectFromOverlay(DisplayObject& thing)
{
    // Without a parent, there is no matrix that tells where the view stands on the stage.
    if (!thing.parent())
        return;
    const double alpha = thing.alpha();
    thing.setAlpha(1);
    _darkOverlay->erase(thing, thing.parent()->matrixTo(nullptr));
    thing.setAlpha(alpha);
}

// Objects are drawn as they are now, so one that has moved since `addHighlight` is cut out at its
// new place.
void TutorialScreen::redrawHighlights()
{
    _darkOverlay->clear(0, _overlayAlpha);
    for (const BubbleVO& hole : _highlights)
        eraseAreaFromOverlay(hole);
}

DisplayObject* TutorialScreen::hitTest(Point local)
{
    // If bubbles overlap, the first one in the list decides.
    const auto bubble = std::ranges::find_if(bubbles, [local](const BubbleVO& each) { return each.contains(local); });
    if (bubble == bubbles.end())
        return Image::hitTest(local);
    // Returning null means that this screen does not take the touch, which leaves it to the views
    // below.
    if (!bubble->target)
        return nullptr;
    DisplayObject* thing = bubble->findTouchedObject(local);
    // A touch inside the bubble that misses its target is blocked like one outside.
    return thing ? thing : Image::hitTest(local);
}
