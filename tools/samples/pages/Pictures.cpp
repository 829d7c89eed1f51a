/*
 * Demonstrates three kinds of pictures made while the program runs. The canvas starts fully
 * covered, and rub() erases holes in it with a brush, first along a wave and later wherever a
 * touch is. Beside it stand a flattened row of tiles and a sequence of frames.
 */
#include "Sample.h"
#include "display/FrameSequence.h"
#include "display/Image.h"
#include "display/RenderTexture.h"
#include "display/Shape.h"
#include "touch/Touch.h"
#include "tween/Tween.h"

namespace {

/// Shows pictures that are drawn at run time: a canvas to draw on, a group that is flattened into one texture, and a
/// sequence of frames.
struct Pictures : Sample {
    Pictures()
    {
        addChild(make<Image>(_fog))->setPosition(20, 20);
        _fog->clear(0x0F7490, 1);
        // The circle is centred on the origin, so the brush's position is the middle of the hole.
        _brush->addCircle({}, 36);
        // The wave runs from (60, 150) to about (440, 239) in canvas coordinates.
        for (int i = 0; i <= 20; ++i)
            rub({60 + i * 19.0, 150 + 90 * std::sin(i * 0.4)});
        label("rub with a finger", 240, 330);
        listen(*this, TouchEvent::TOUCH, &Pictures::onTouch);

        const Ref<Container> row = addChild(make<Container>());
        row->setPosition(520, 60);
        for (int i = 0; i < 5; ++i) {
            row->addChild(make<Image>(texture("game", "tovels/bg")))->setX(i * 68);
            row->addChild(make<Image>(texture("game", "tovels/set1/1" + std::to_string(i + 1))))->setX(i * 68 + 1);
        }
        // Once the row is a single texture, alpha applies to it as a whole; otherwise each tile's
        // background would shine through the face above it.
        row->flatten();
        row->setAlpha(0.6);
        label("flattened, then alpha 0.6: no seams", 710, 180);

        std::vector<Ref<Texture>> numbers;
        for (int i = 1; i <= 9; ++i)
            numbers.push_back(texture("game", "tovels/set1/2" + std::to_string(i)));
        const Ref<FrameSequence> sequence = addChild(make<FrameSequence>(numbers, 4));
        sequence->setPosition(670, 240);
        sequence->play();
        label("a sequence, 4 pictures a second", 710, 350);
    }

private:
    Ref<RenderTexture> _fog = make<RenderTexture>(440, 300, 2);
    Ref<Shape> _brush = make<Shape>();

    void rub(Point place)
    {
        _brush->setPosition(place);
        _fog->erase(*_brush);
    }
    void onTouch(const TouchEvent& event)
    {
        // The canvas lies at (20, 20) on the page, so a touch at (80, 170) rubs at (60, 150).
        // Events without a touch on this page are ignored.
        if (const Touch* touch = event.findTouch(*this))
            rub(touch->positionIn(*this) - Point{20, 20});
    }
};

const Sample::Page page("pictures", "Pictures that the program draws itself", make<Pictures>);

} // namespace
