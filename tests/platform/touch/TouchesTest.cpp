/*
 * Checks how reported touches become events for display objects. begin(), move(), end() and
 * hover() are collected until update() sends them, and two logs, one on each half of the stage,
 * write down what they receive. The tests compare these strings, in which each event ends with a
 * space, so "bb mm " means two events with two touches each.
 */
#include "touch/Touches.h"

#include "display/Stage.h"

#include <gtest/gtest.h>

namespace {

/// Records the phases of the touches in each event: b(egan), m(oved), r(esting), e(nded), h(over), or "-" for an event
/// without a touch.
struct TouchLog : Container {
    std::string phases;
    // Runs after the event was recorded and lets a test change the display tree while touches are
    // being sent.
    std::function<void()> duringEvent;

    explicit TouchLog(Rect place)
    {
        // Gives the log a place that can be touched without drawing anything.
        struct Area : DisplayObject {
            Point size;
            explicit Area(Point size) : size(size) {}
            Rect transformedBounds(const Matrix& space) const override
            {
                return space.boundsOf({0, 0, size.x, size.y});
            }
            void draw(Painter&) override {}
        };
        addChild(make<Area>(Point{place.width, place.height}));
        setPosition(place.x, place.y);
        listen(*this, TouchEvent::TOUCH, &TouchLog::onTouch);
    }
    void onTouch(const TouchEvent& event)
    {
        // The touch has the inner area as its target, but is also found for the log around it.
        const auto touches = event.findTouches(*this);
        for (const Touch* touch : touches)
            phases += "hbmer"[static_cast<int>(touch->phase)];
        phases += touches.empty() ? "- " : " ";
        if (duringEvent)
            duringEvent();
    }
};

struct TouchesTest : testing::Test {
    Clock clock{Clock::Kind::HELD};
    Ref<Stage> stage = make<Stage>(100, 100);
    Touches touches{*stage};
    Ref<TouchLog> left = stage->addChild(make<TouchLog>(Rect{0, 0, 50, 100}));
    Ref<TouchLog> right = stage->addChild(make<TouchLog>(Rect{50, 0, 50, 100}));
};

TEST_F(TouchesTest, a_touch_belongs_to_the_object_on_which_it_began)
{
    touches.begin(1, {10, 10});
    touches.update();
    // x = 80 lies on the right half, but the touch still belongs to the left one.
    touches.move(1, {80, 10});
    touches.update();
    touches.end(1, {80, 10});
    touches.update();
    EXPECT_EQ(left->phases, "b m e ");
    EXPECT_EQ(right->phases, "");
    EXPECT_TRUE(touches.touches().empty());
}

TEST_F(TouchesTest, a_tap_within_one_frame_sends_all_its_phases)
{
    touches.begin(1, {10, 10});
    touches.move(1, {11, 10});
    touches.move(1, {12, 10});
    touches.end(1, {12, 10});
    // One update sends three events, with both movements joined into a single "m", so that a quick
    // tap is not lost.
    touches.update();
    EXPECT_EQ(left->phases, "b m e ");
}

TEST_F(TouchesTest, touches_of_two_fingers_are_sent_in_one_event)
{
    touches.begin(1, {10, 10});
    touches.begin(2, {20, 20});
    touches.update();
    touches.move(1, {5, 10});
    touches.move(2, {30, 20});
    touches.update();
    EXPECT_EQ(left->phases, "bb mm ");
}

TEST_F(TouchesTest, a_resting_finger_has_its_own_phase)
{
    touches.begin(1, {10, 10});
    touches.update();
    touches.begin(2, {20, 20});
    touches.update();
    // Finger 2 moves and ends within one frame, which takes two events; finger 1 is part of both
    // as resting.
    touches.move(2, {30, 20});
    touches.end(2, {30, 20});
    touches.update();
    touches.end(1, {10, 10});
    touches.update();
    EXPECT_EQ(left->phases, "b rb rm re e ");
}

TEST_F(TouchesTest, release_ends_all_touches_of_an_object)
{
    const Ref<TouchLog> inner = left->addChild(make<TouchLog>(Rect{0, 0, 50, 100}));
    touches.begin(1, {10, 10});
    touches.begin(2, {60, 10});
    touches.update();
    // This also takes the touch from `inner`, a child of `left`. Both logs get an event without a
    // touch, and the later end of finger 1 is ignored, while finger 2 on the right goes on as
    // usual.
    touches.releaseTouches(*left);
    touches.end(1, {10, 10});
    touches.end(2, {60, 10});
    touches.update();
    EXPECT_EQ(inner->phases, "b - ");
    EXPECT_EQ(left->phases, "b - ");
    EXPECT_EQ(right->phases, "b e ");
}

TEST_F(TouchesTest, a_cancelled_touch_has_no_end_phase)
{
    touches.begin(1, {10, 10});
    touches.update();
    touches.cancelAll();
    // The touch no longer exists, so its end must not reach the log.
    touches.end(1, {10, 10});
    touches.update();
    EXPECT_EQ(left->phases, "b - ");
}

TEST_F(TouchesTest, sends_an_event_when_the_pointer_leaves_an_object)
{
    touches.hover({10, 10});
    touches.update();
    // The same update takes the pointer from the left log and gives it to the right one.
    touches.hover({60, 10});
    touches.update();
    touches.onPointerLeave();
    touches.update();
    EXPECT_EQ(left->phases, "h - ");
    EXPECT_EQ(right->phases, "h - ");
}

TEST_F(TouchesTest, parents_receive_the_end_of_a_touch_whose_target_was_removed)
{
    // The target disappears while the beginning is being sent. The log was its parent when the
    // touch began, so it must still receive the end, or it would wait for it forever.
    left->duringEvent = [&] { left->removeChildren(); };
    touches.begin(1, {10, 10});
    touches.end(1, {10, 10});
    touches.update();
    EXPECT_EQ(left->phases, "b e ");
}

TEST_F(TouchesTest, the_stage_receives_all_touches_and_positions_can_be_converted)
{
    struct Watcher : Owner {
        // The starting values do not matter, as each event overwrites both points.
        Point place, before;
        const DisplayObject& space;
        Watcher(Stage& stage, const DisplayObject& space) : space(space)
        {
            listen(stage, TouchEvent::TOUCH, &Watcher::onTouch);
        }
        void onTouch(const TouchEvent& event)
        {
            // Converts the stage position into the coordinates of `space`, which is the right log
            // with its origin at (50, 0).
            place = event.touches.front().positionIn(space);
            before = event.touches.front().previousPositionIn(space);
        }
    } watcher(*stage, *right);
    // Without the left log, the touch at (10, 10) hits nothing but the stage itself.
    stage->removeChild(*left);
    touches.begin(1, {10, 10});
    touches.update();
    touches.move(1, {70, 30});
    touches.update();
    // (70, 30) on the stage is (20, 30) in the right log, and the position before, (10, 10), is
    // (-40, 10).
    EXPECT_EQ(watcher.place, (Point{20, 30}));
    EXPECT_EQ(watcher.before, (Point{-40, 10}));
}

} // namespace
