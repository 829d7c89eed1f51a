/*
 * Loads an animation bundle and shows stills of its curtain on small stages in two formats, plus
 * one that plays. `showFrame` builds each stage; `show` runs only after the bundle has loaded. If
 * the file is absent or can't be loaded, a label takes the place of the stages.
 */
#include "Sample.h"
#include "clip/Clip.h"
#include "clip/ClipBundle.h"
#include "display/Image.h"
#include "display/Quad.h"
#include "files/Files.h"

namespace {

/// Shows the frames of the loading curtain's animation on portrait and landscape stages.
struct Clips : Sample {
    Clips()
    {
        const auto bytes = Files::current().packagedFolder.read("assets/graphics/mobile/animations/LoadingAnim.zip");
        if (!bytes) {
            label("build the content first", WIDTH / 2, HEIGHT / 2);
            return;
        }
        ClipBundle::load(*this, *bytes, [this](const Ref<ClipBundle>& bundle, const std::string& error) {
            if (bundle)
                show(*bundle);
            else
                label(error, WIDTH / 2, HEIGHT / 2);
        });
    }

    void show(ClipBundle& bundle)
    {
        const int frames[] = {4, 7, 10, 13, 16, 20, 27, 32, 36, 40};
        for (int i = 0; i < 10; ++i)
            showFrame(bundle, frames[i], {8.0 + i * 95, 8}, {768, 1366}, 0.117);
        // Uses every second frame of the list: 4, 10, 16, 27 and 36. A stage is 1664 * 0.108,
        // about 180 units wide, so steps of 190 leave a gap.
        for (int i = 0; i < 5; ++i)
            showFrame(bundle, frames[i * 2], {8.0 + i * 190, 200}, {1664, 768}, 0.108);
        const auto large = showFrame(bundle, 20, {8, 300}, {768, 1366}, 0.235);
        const auto text = bundle.clip("LoadingText");
        text->setPosition(384, 1200);
        large->addChild(text);
        const auto moving = showFrame(bundle, 1, {400, 300}, {1664, 768}, 0.33);
        // Child 1 is the curtain, because `showFrame` adds the background quad first. Another
        // child in between would break the cast.
        static_cast<Clip*>(moving->childAt(1))->play();
    }

    Ref<Container> showFrame(ClipBundle& bundle, int frame, Point place, Point size, double scale)
    {
        const auto stage = addChild(make<Container>());
        stage->setPosition(place);
        stage->setScale(scale);
        // The clip is in unscaled stage units and cuts off what the curtain draws beyond the
        // stage.
        stage->setClip(Rect{0, 0, size.x, size.y});
        stage->addChild(make<Quad>(size.x, size.y, 0xFFC98A));
        const auto curtain = stage->addChild(bundle.clip("LoadingCurtain"));
        curtain->setPosition(size.x / 2, -40);
        curtain->jumpAndStop(frame);
        return stage;
    }
};

const Sample::Page page("clips", "Clips: the loading curtain, frame by frame", make<Clips>);

} // namespace
