#include "touch/Touches.h"

#include "display/Stage.h"

#include <gtest/gtest.h>

namespace {

/// Takes touches and writes down what it hears: b(egan), m(oved), r(esting), e(nded), h(over), - for an event without a
/// touch.
struct Pad : Container {
    std::string heard;
    std::function<void()> whenTouched;

    explicit Pad(Rect place)
    {
        struct Area : DisplayObject {
            Point size;
            explicit Area(Point size) : size(size) {}
            Rect measure(const Matrix& space) const override { return space.around({0, 0, size.x, size.y}); }
            void draw(Painter&) override {}
        };
        addChild(make<Area>(Point{place.width, place.height}));
        setPosition(place.x, place.y);
        listen(*this, TouchEvent::TOUCH, &Pad::onTouch);
    }
    void onTouch(const TouchEvent& event)
    {
        const auto touches = event.allOn(*this);
        for (const Touch* touch : touches)
            heard += "hbmer"[static_cast<int>(touch->phase)];
        heard += touches.empty() ? "- " : " ";
        if (whenTouched)
            whenTouched();
    }
};

struct TouchesTest : testing::Test {
    Clock clock{Clock::Kind::HELD};
    Ref<Stage> stage = make<Stage>(100, 100);
    Touches touches{*stage};
    Ref<Pad> left = stage->addChild(make<Pad>(Rect{0, 0, 50, 100}));
    Ref<Pad> right = stage->addChild(make<Pad>(Rect{50, 0, 50, 100}));
};

TEST_F(TouchesTest, a_touch_stays_with_what_it_came_down_on)
{
    touches.begin(1, {10, 10});
    touches.update();
    touches.move(1, {80, 10});
    touches.update();
    touches.end(1, {80, 10});
    touches.update();
    EXPECT_EQ(left->heard, "b m e ");
    EXPECT_EQ(right->heard, "");
    EXPECT_TRUE(touches.present().empty());
}

TEST_F(TouchesTest, a_quick_tap_within_one_turn_is_whole)
{
    touches.begin(1, {10, 10});
    touches.move(1, {11, 10});
    touches.move(1, {12, 10});
    touches.end(1, {12, 10});
    touches.update();
    EXPECT_EQ(left->heard, "b m e ");
}

TEST_F(TouchesTest, two_fingers_come_in_one_event)
{
    touches.begin(1, {10, 10});
    touches.begin(2, {20, 20});
    touches.update();
    touches.move(1, {5, 10});
    touches.move(2, {30, 20});
    touches.update();
    EXPECT_EQ(left->heard, "bb mm ");
}

TEST_F(TouchesTest, a_finger_that_rests_begins_once)
{
    touches.begin(1, {10, 10});
    touches.update();
    touches.begin(2, {20, 20});
    touches.update();
    touches.move(2, {30, 20});
    touches.end(2, {30, 20});
    touches.update();
    touches.end(1, {10, 10});
    touches.update();
    EXPECT_EQ(left->heard, "b rb rm re e ");
}

TEST_F(TouchesTest, an_object_that_is_let_go_hears_that_its_touches_are_gone)
{
    const Ref<Pad> inner = left->addChild(make<Pad>(Rect{0, 0, 50, 100}));
    touches.begin(1, {10, 10});
    touches.begin(2, {60, 10});
    touches.update();
    touches.letGo(*left);
    touches.end(1, {10, 10});
    touches.end(2, {60, 10});
    touches.update();
    EXPECT_EQ(inner->heard, "b - ");
    EXPECT_EQ(left->heard, "b - ");
    EXPECT_EQ(right->heard, "b e ");
}

TEST_F(TouchesTest, a_cancelled_touch_never_ends)
{
    touches.begin(1, {10, 10});
    touches.update();
    touches.cancelAll();
    touches.end(1, {10, 10});
    touches.update();
    EXPECT_EQ(left->heard, "b - ");
}

TEST_F(TouchesTest, a_pointer_hovers_and_leaves)
{
    touches.hover({10, 10});
    touches.update();
    touches.hover({60, 10});
    touches.update();
    touches.leave();
    touches.update();
    EXPECT_EQ(left->heard, "h - ");
    EXPECT_EQ(right->heard, "h - ");
}

TEST_F(TouchesTest, parents_hear_the_end_though_the_target_was_taken_away)
{
    left->whenTouched = [&] { left->removeChildren(); };
    touches.begin(1, {10, 10});
    touches.end(1, {10, 10});
    touches.update();
    EXPECT_EQ(left->heard, "b e ");
}

TEST_F(TouchesTest, the_stage_sees_every_touch_and_places_are_told_in_any_space)
{
    struct Watcher : Owner {
        Point place, before;
        const DisplayObject& space;
        Watcher(Stage& stage, const DisplayObject& space) : space(space)
        {
            listen(stage, TouchEvent::TOUCH, &Watcher::onTouch);
        }
        void onTouch(const TouchEvent& event)
        {
            place = event.touches.front().placeIn(space);
            before = event.touches.front().beforeIn(space);
        }
    } watcher(*stage, *right);
    stage->removeChild(*left);
    touches.begin(1, {10, 10});
    touches.update();
    touches.move(1, {70, 30});
    touches.update();
    EXPECT_EQ(watcher.place, (Point{20, 30}));
    EXPECT_EQ(watcher.before, (Point{-40, 10}));
}

} // namespace
