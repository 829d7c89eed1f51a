#include "view/components/TutorialScreen.h"

#include "display/Shape.h"
#include "gpu/Gpu.h"
#include "utils/AlignUtil.h"

#include <algorithm>

TutorialScreen::TutorialScreen(double alpha)
    : _alpha(alpha), _picture(make<RenderTexture>(AlignUtil::STAGE_WIDTH, AlignUtil::STAGE_HEIGHT))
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
