/*
 * Shows ten copies of one square, each but the first with a different transformation or clipping,
 * and marks with a red dot the point at which it was placed. The lambda put() adds dot, caption
 * and square and returns the square, so that the caller can change it straight away.
 */
#include "Sample.h"
#include "display/Quad.h"

#include <numbers>

namespace {

/// A square whose corner has a lighter color, to show its rotation.
Ref<Container> createSquare()
{
    const Ref<Container> card = make<Container>();
    card->addChild(make<Quad>(80, 80, 0x1FA6B4));
    card->addChild(make<Quad>(24, 24, 0xFFE07A));
    return card;
}

struct Positions : Sample {
    Positions()
    {
        const auto put = [this](const char* text, int column, int row) {
            // Column 1, row 1 gives the point (330, 270).
            const double x = 110 + column * 220, y = 70 + row * 200;
            addChild(make<Quad>(4, 4, 0xE5482F))->setPosition(x - 2, y - 2);
            label(text, x + 40, y + 112);
            // Index 0 keeps the square behind the dots and captions, so a moved pivot cannot hide
            // the mark.
            const Ref<Container> one = addChildAt(createSquare(), 0);
            one->setPosition(x, y);
            return one;
        };
        put("as it is", 0, 0);
        put("pivot 40, 40", 1, 0)->setPivot(40, 40);
        put("scale 0.5", 2, 0)->setScale(0.5);
        put("mirrored", 3, 0)->setScaleX(-1);
        put("turned", 0, 1)->setRotation(std::numbers::pi / 6);
        put("skewed", 1, 1)->setSkewX(std::numbers::pi / 8);
        put("alpha 0.4", 2, 1)->setAlpha(0.4);
        put("clipped", 3, 1)->setClip(Rect{10, 10, 60, 40});
        const Ref<Container> both = put("turned about the pivot", 0, 2);
        // (40, 40) is the middle of the 80 by 80 square, so it turns about its centre, which now
        // lies on the dot.
        both->setPivot(40, 40);
        both->setRotation(std::numbers::pi / 4);
        const Ref<Container> wide = put("width 140, height 30", 1, 2);
        wide->setWidth(140);
        wide->setHeight(30);
    }
};

const Sample::Page page("places", "Position, pivot and rotation: the red dot is an object's x, y", make<Positions>);

} // namespace
