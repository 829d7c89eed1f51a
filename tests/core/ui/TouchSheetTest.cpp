#include "ui/TouchSheet.h"

#include "core/StageTest.h"
#include "display/Quad.h"

namespace {

/// A map of 2000 × 1500 in the whole stage.
struct TouchSheetTest : StageTest {
    Ref<Quad> map = make<Quad>(2000, 1500);
    Ref<TouchSheet> sheet = root->addChild(make<TouchSheet>(map, Rect{0, 0, 400, 300}));

    void SetUp() override { sheet->autoZoom({1000, 750}); }

    Point corner() const
    {
        const Rect seen = map->bounds(*root);
        return {seen.x, seen.y};
    }
    void expectCovered()
    {
        const Rect seen = map->bounds(*root);
        EXPECT_LE(seen.x, 0);
        EXPECT_LE(seen.y, 0);
        EXPECT_GE(seen.right(), 400);
        EXPECT_GE(seen.bottom(), 300);
    }
};

TEST_F(TouchSheetTest, a_finger_moves_the_map_once_it_means_it)
{
    const Point start = corner();
    press({200, 150});
    move({210, 150});
    EXPECT_EQ(corner(), start) << "a finger trembles";
    move({230, 150});
    move({260, 170});
    EXPECT_EQ(corner(), (start + Point{30, 20}));
    move({260, 170}); // holds still, so that nothing is thrown
    lift({260, 170});
    play(1);
    EXPECT_EQ(corner(), (start + Point{30, 20}));
}

TEST_F(TouchSheetTest, the_window_stays_covered_whatever_is_thrown)
{
    for (const Point to : {Point{390, 290}, Point{10, 10}, Point{390, 10}, Point{10, 290}})
        for (int times = 0; times < 12; ++times) {
            press({200, 150});
            move((Point{200, 150} + to) * 0.5);
            move(to);
            lift(to);
            play(0.6);
            expectCovered();
        }
}

TEST_F(TouchSheetTest, two_fingers_zoom_in_and_out_within_limits)
{
    const double start = map->scaleX();
    press({190, 150}, 1);
    press({210, 150}, 2);
    play(0.5);
    for (int step = 1; step <= 30; ++step)
        move({210.0 + step * 2, 150}, 2);
    lift({270, 150}, 2);
    lift({190, 150}, 1);
    play(1);
    const double grown = map->scaleX();
    EXPECT_LE(grown, 1) << "never beyond its own size";
    sheet->onZoom(-0.9);
    EXPECT_LT(map->scaleX(), std::max(start, grown));
    expectCovered();
}

} // namespace
