/*
 * Draws each ease and path twice: as still dots sampled at even steps, and as a ball that an
 * endless tween moves along them. In the ease rows, wide gaps between dots therefore mark the fast
 * stretches. The constructor builds everything once.
 */
#include "Sample.h"
#include "display/Quad.h"
#include "tween/Tween.h"

namespace {

constexpr Color DOT_COLOR = 0x1FA6B4, BALL_COLOR = 0xE5482F;

Ref<Quad> createDot(double size, Color color)
{
    // With the pivot in the centre, setPosition() places the middle of the dot, and the path balls
    // grow and turn about it.
    const auto quad = make<Quad>(size, size, color);
    quad->setPivot(size / 2, size / 2);
    return quad;
}

/// Shows each ease as a row of dots, one for each twentieth of its duration, and paths through several points.
struct Tweens : Sample {
    Tweens()
    {
        const std::pair<const char*, Ease> eases[] = {
            {"linear", Ease::linear},         {"quadIn", Ease::quadIn},          {"quadOut", Ease::quadOut},
            {"quadInOut", Ease::quadInOut},   {"cubicIn", Ease::cubicIn},        {"cubicOut", Ease::cubicOut},
            {"cubicInOut", Ease::cubicInOut}, {"circIn", Ease::circIn},          {"circOut", Ease::circOut},
            {"circInOut", Ease::circInOut},   {"backIn", Ease::backIn},          {"backOut", Ease::backOut},
            {"bounceOut", Ease::bounceOut},   {"bounceInOut", Ease::bounceInOut}};
        double y = 30;
        for (const auto& [name, ease] : eases) {
            label(name, 70, y - 10);
            // Both ends are included, which makes 21 dots. At i = 5 linear gives 0.25, so x is
            // 240.
            for (int i = 0; i <= 20; ++i)
                addChild(createDot(5, DOT_COLOR))->setPosition(180 + 240 * ease(i / 20.0), y);
            const auto ball = addChild(createDot(16, BALL_COLOR));
            ball->setPosition(180, y);
            // The target 420 is 180 + 240, so the ball covers the same span as the dots.
            tween(*ball, 1.5, {.x = 420}, ease).repeat(Tween::FOREVER, 0.3).alternatingDirection();
            y += 43;
        }
        animateAlongPath("through one point", 150, {520, 180}, Path::through({{700, 60}, {900, 180}}));
        animateAlongPath("through three points", 400, {520, 330},
                         Path::through({{620, 250}, {740, 380}, {840, 240}, {900, 330}}));
        animateAlongPath("bent towards one point", 510, {520, 540}, Path::bezier({{710, 340}, {900, 540}}));
    }

    void animateAlongPath(const char* name, double labelY, Point start, const Path& path)
    {
        label(name, 710, labelY);
        // The start is set on a copy, since `path` is const. The tween gets `path` without it, so
        // the ball is placed at `start` first.
        Path way = path;
        way.setStart(start);
        for (int i = 0; i <= 40; ++i)
            addChild(createDot(5, DOT_COLOR))->setPosition(way.positionAt(i / 40.0));
        const auto ball = addChild(createDot(16, BALL_COLOR));
        ball->setPosition(start);
        tween(*ball, 2, {.path = path, .scale = 2, .rotation = 6}, Ease::cubicInOut).repeat(Tween::FOREVER, 0.5);
    }
};

const Sample::Page page("tweens", "Tweens: eases and ways", make<Tweens>);

} // namespace
