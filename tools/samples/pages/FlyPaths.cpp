/*
 * Draws looping coin flights between marked ends, one group for each way of building a path. The
 * constructor chooses ends and options, and both animate methods work alike: coin() marks the ends
 * and places the picture, AlignUtil turns it into a tween, and leaveTrail() makes that tween
 * repeat and drop a fading dot at its steps.
 */
#include "Sample.h"
#include "display/Image.h"
#include "display/Quad.h"
#include "tween/Tween.h"
#include "utils/AlignUtil.h"

namespace {

/// Shows the paths on which coins and rewards fly to their counters. Each coin leaves a trail.
struct FlyPaths : Sample {
    FlyPaths()
    {
        for (int i = 0; i < 6; ++i)
            animateCoin({80, 170}, {400, 170});
        label("to any side, by chance", 240, 290);
        for (int i = 0; i < 6; ++i)
            animateCoin({560, 170}, {880, 170}, {.ballistic = true});
        label("never downwards", 720, 290);

        for (const double curvature : {0.15, 0.3, -0.3})
            animateCoinInArc({80, 470}, {400, 470}, curvature);
        label("in arcs of 0.15, 0.3 and -0.3", 240, 590);
        animateCoin({560, 430}, {880, 430}, {.points = {{640, 360}, {780, 500}}});
        animateCoin({560, 560}, {880, 560}, {.scale = 1, .points = {{720, 520}}, .from = true});
        label("through points; back from there", 720, 590);
    }

private:
    // The pivot lies in the middle of the picture, so the position handed to the path is the
    // coin's centre, which therefore passes over the middle of both end dots.
    Ref<DisplayObject> coin(Point start, Point destination)
    {
        for (const Point end : {start, destination})
            dot(end, 12, 0x4B2147);
        const Ref<Image> coin = addChild(make<Image>(texture("common-0", "bars/coin")));
        coin->setPivot(coin->width() / 2, coin->height() / 2);
        coin->setScale(0.5);
        coin->setPosition(start);
        return coin;
    }
    void animateCoin(Point start, Point destination, AlignUtil::FlyPathOptions flight = {})
    {
        const Ref<DisplayObject> flying = coin(start, destination);
        leaveTrail(AlignUtil::flyPath(*this, *flying, destination, std::move(flight)), flying);
    }
    void animateCoinInArc(Point start, Point destination, double curvature)
    {
        const Ref<DisplayObject> flying = coin(start, destination);
        leaveTrail(AlignUtil::flyBalisticPath(*this, *flying, destination, {.curvatureFactor = curvature}), flying);
    }
    void leaveTrail(Tween flight, const Ref<DisplayObject>& flying)
    {
        // The callback outlives this call, so it holds its own reference to the coin instead of
        // the parameter.
        flight.repeat(Tween::FOREVER, 0.5).atStep([this, flying] {
            const Ref<Quad> mark = dot(flying->position(), 5, 0x1FA6B4);
            // The flight never ends, so marks that have faded out must be disposed of, or
            // invisible quads would pile up.
            tween(*mark, 2.5, {.alpha = 0}, Ease::linear).then([mark] { mark->dispose(); });
        });
    }
    Ref<Quad> dot(Point place, double size, Color color)
    {
        // Index 0 puts the dot behind the coins that are already there.
        const Ref<Quad> dot = addChildAt(make<Quad>(size, size, color), 0);
        // A quad is placed by its corner: size 12 at (80, 170) goes to (74, 164).
        dot->setPosition(place - Point{size / 2, size / 2});
        return dot;
    }
};

const Sample::Page page("flypaths", "Paths on which rewards fly", make<FlyPaths>, 1.5);

} // namespace
