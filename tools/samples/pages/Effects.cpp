/*
 * Applies one effect to each of nine coins and one way of playing to each of three curtains, then
 * labels them. Tables pair each caption with a function, so a new example needs just another row,
 * as long as there is space. Everything starts in `showContent`, when the pictures and the
 * animation bundle are available.
 */
#include "GameSample.h"
#include "ui/ClipFrameAnimator.h"
#include "utils/DisplayUtil.h"

namespace {

/// Shows the effects of `DisplayUtil` and other animations, each stopped halfway.
struct Effects : GameSample {
    // These files hold what this page adds: the bundle is needed for the curtains below.
    Effects() : GameSample({"animations/LoadingAnim.zip", "game.png", "game.xml"}) {}
    void showContent() override
    {
        const std::pair<const char*, std::function<void(DisplayObject&)>> effects[] = {
            {"as it is", [](DisplayObject&) {}},
            {"fade", [](DisplayObject& tile) { DisplayUtil::fade(tile, 2); }},
            {"shrink", [](DisplayObject& tile) { DisplayUtil::shrink(tile, 2); }},
            {"jiggle", [](DisplayObject& tile) { DisplayUtil::jiggle(tile, {.speed = 0.2, .repeatDelay = 0}); }},
            {"flicker", [](DisplayObject& tile) { DisplayUtil::flicker(tile, {.speed = 0.2, .repeatDelay = 0}); }},
            {"grey", [](DisplayObject& tile) { DisplayUtil::greyOut(tile); }},
            {"bright", [](DisplayObject& tile) { DisplayUtil::brightnessIn(tile); }},
            {"contrast", [](DisplayObject& tile) { DisplayUtil::contrast(tile, 1); }},
            {"tint", [](DisplayObject& tile) { DisplayUtil::tint(tile, 0x2B7BBB, 0.6); }},
        };
        int place = 0;
        for (const auto& [name, apply] : effects) {
            // Coins are 102 apart, from x = 70 to 886 for the ninth.
            const double x = 70 + place++ * 102;
            const Ref<Image> coin = addChild(make<Image>(picture("bars/coin")));
            // With the pivot in the middle, a coin that shrinks or turns stays in its place.
            coin->setPivot(coin->width() / 2, coin->height() / 2);
            coin->setPosition(x, 90);
            apply(*coin);
            label(name, x, 150);
        }
        addChild(DisplayUtil::showArrow(picture("bars/timeBarPosition"), {480, 250}, {}));
        label("an arrow", 480, 290);

        const std::pair<const char*, std::function<void(ClipFrameAnimator&)>> ways[] = {
            {"to frame 20", [](ClipFrameAnimator& clip) { clip.playToFrame(20); }},
            {"there and back", [](ClipFrameAnimator& clip) { clip.playReverseTo(20); }},
            {"with a swing", [](ClipFrameAnimator& clip) { clip.playEaseBack(20); }}};
        // Starts the columns again for the second row of examples.
        place = 0;
        for (const auto& [name, play] : ways) {
            const Ref<Container> window = addChild(make<Container>());
            window->setPosition(40 + place * 300, 340);
            window->setScale(0.17);
            // The window is 1664 * 0.17, about 283 units wide, so steps of 300 keep the windows
            // apart.
            window->setClip(Rect{0, 0, 1664, 1366});
            const Ref<ClipFrameAnimator> curtain = window->addChild(
                make<ClipFrameAnimator>(assets.createBundleAnimation("LoadingCurtain", "LoadingAnim")));
            // Half of the window's width of 1664, in unscaled units.
            curtain->setPosition(832, -40);
            play(*curtain);
            // Only this last use advances the column; the window above must read the same value.
            label(name, 180 + place++ * 300, 590);
        }
    }
};

const Sample::Page page("effects", "Effects, and clips moved by tweens", make<Effects>, 1);

} // namespace
