/*
 * Checks tweens, delayed calls, timelines, paths and easing curves with a clock that the tests
 * move themselves. frame() advances the clock and updates first the timers and then the tweens;
 * advance() repeats this in equal steps. Callbacks add a letter to `calls`, so one string shows
 * which of them ran, how often and in what order.
 */
#include "tween/Tweens.h"

#include "display/Container.h"
#include "time/Clock.h"
#include "time/Timers.h"

#include <cmath>
#include <gtest/gtest.h>

namespace {

struct TweensTest : testing::Test, Owner {
    Clock clock{Clock::Kind::HELD};
    Timers timers;
    Tweens tweens;
    Ref<Container> sign = make<Container>();
    std::string calls;

    void recordCall(char what) { calls += what; }

    // The order matters: a timer callback still sees the tweened values of the frame before.
    void frame(double seconds)
    {
        clock.advance(seconds);
        timers.update();
        tweens.update();
    }
    void advance(double seconds, double step = 0.01)
    {
        // Rounding keeps a quotient such as 57.999 from losing a frame. The time should be a
        // multiple of the step, since a remainder is not played.
        for (int i = 0; i < std::lround(seconds / step); ++i)
            frame(step);
    }
};

// Its values can be reached through methods alone, one pair for a double and one for an int, as
// tweens of properties need them.
struct TestView : Container {
    double value() const { return _value; }
    void setValue(double value) { _value = value; }
    int frame() const { return _frame; }
    void setFrame(int frame) { _frame = frame; }

private:
    double _value = 0;
    int _frame = 1;
};

} // namespace

TEST_F(TweensTest, start_from_the_value_at_the_end_of_their_delay)
{
    tween(*sign, 1, {.x = 100}, Ease::linear).after(0.5).then(&TweensTest::recordCall, 'e');
    sign->setX(20);
    advance(0.4);
    sign->setX(50);
    advance(0.6);
    // The tween starts from 50, the value at the end of the delay, and is halfway to 100. From the
    // 20 set earlier it would be at 60.
    EXPECT_NEAR(sign->x(), 75, 1e-9);
    advance(0.5);
    EXPECT_EQ(sign->x(), 100);
    EXPECT_EQ(calls, "e");
    advance(1);
    EXPECT_EQ(calls, "e");
}

TEST_F(TweensTest, tweenFrom_sets_the_start_values_immediately)
{
    sign->setPosition(5, 30);
    // The delay holds back the movement, but not the start values; otherwise the object would be
    // seen at its old place for a second.
    tweenFrom(*sign, 1, {.y = 90, .alpha = 0}, Ease::linear).after(1);
    EXPECT_EQ(sign->y(), 90);
    EXPECT_EQ(sign->alpha(), 0);
    advance(1.5);
    // Halfway from 90 back to 30, the value before the call.
    EXPECT_NEAR(sign->y(), 60, 1e-9);
    EXPECT_NEAR(sign->alpha(), 0.5, 1e-9);
    advance(0.5);
    EXPECT_EQ(sign->position(), (Point{5, 30}));
}

TEST_F(TweensTest, a_duration_of_0_sets_the_value_immediately_or_after_the_delay)
{
    tween(*sign, 0, {.x = 7}).then(&TweensTest::recordCall, 'a');
    EXPECT_EQ(sign->x(), 7);
    EXPECT_EQ(calls, "a");
    // The delay is given after tween() was called, yet x must still be 7 until it has passed.
    tween(*sign, 0, {.x = 9}).after(0.5).then(&TweensTest::recordCall, 'b');
    EXPECT_EQ(sign->x(), 7);
    advance(0.49);
    EXPECT_EQ(calls, "a");
    advance(0.01);
    EXPECT_EQ(sign->x(), 9);
    EXPECT_EQ(calls, "ab");
}

TEST_F(TweensTest, can_change_numbers_lists_properties_and_call_functions)
{
    double number = 10;
    std::vector<double> list{0, 0, 5};
    const auto view = make<TestView>();
    std::vector<double> steps;
    tween(number, 1, 20, Ease::linear);
    // Two targets for three numbers: the third keeps its value of 5.
    tween(list, 1, {10, 20}, Ease::linear);
    tween<&TestView::value, &TestView::setValue>(*view, 1, 100, Ease::linear);
    tween<&TestView::frame, &TestView::setFrame>(*view, 1, 10, Ease::linear);
    tween([&](double step) { steps.push_back(step); }, 1, -1, 1, Ease::linear);
    advance(0.5, 0.25);
    EXPECT_EQ(number, 15);
    EXPECT_EQ(list, (std::vector<double>{5, 10, 5}));
    EXPECT_EQ(view->value(), 50);
    // Halfway from 1 to 10 is 5.5, which becomes 5 for an int property.
    EXPECT_EQ(view->frame(), 5);
    list.resize(1); // the tween must not write behind the end of the list
    advance(0.5, 0.25);
    EXPECT_EQ(list, std::vector<double>{10});
    // The function gets a value in each of the four frames; the start value of -1 is not sent.
    EXPECT_EQ(steps, (std::vector<double>{-0.5, 0, 0.5, 1}));
}

TEST_F(TweensTest, a_later_tween_replaces_only_the_same_properties_when_it_starts)
{
    tween(*sign, 1, {.x = 100, .y = 100}, Ease::linear).then(&TweensTest::recordCall, 'a');
    // When this starts, it takes over x, while the first tween keeps y and still ends with its
    // callback.
    tween(*sign, 1, {.x = 0, .alpha = 0}, Ease::linear).after(0.5).then(&TweensTest::recordCall, 'b');
    advance(0.5);
    EXPECT_NEAR(sign->x(), 50, 1e-9);
    advance(0.5);
    // Halfway from 50, where the first tween had left x, to 0.
    EXPECT_NEAR(sign->x(), 25, 1e-9);
    EXPECT_EQ(sign->y(), 100);
    EXPECT_EQ(calls, "a");
    tween(*sign, 1, {.x = 7, .alpha = 1}); // replaces the whole second tween, whose callback is then never called
    advance(2);
    EXPECT_EQ(calls, "a");
    EXPECT_EQ(sign->x(), 7);
}

TEST_F(TweensTest, a_tween_with_duration_0_replaces_others_only_when_it_starts)
{
    tween(*sign, 1, {.x = 100, .y = 100}, Ease::linear);
    tween(*sign, 0, {.x = -1}).after(0.5);
    // In a timeline, a tween without a duration must wait for its offset too.
    timeline().add(tween(*sign, 0, {.y = -1}), 0.7);
    advance(0.4);
    EXPECT_NEAR(sign->x(), 40, 1e-9);
    advance(0.2);
    EXPECT_EQ(sign->x(), -1);
    EXPECT_NEAR(sign->y(), 60, 1e-9);
    advance(1);
    // Neither value may be moved again by the first tween, which would have ended at 100 for both.
    EXPECT_EQ(sign->position(), (Point{-1, -1}));

    double other = 0;
    // The callback sets x while another tween is still moving it in the same frame, and the set
    // value must win.
    tween(other, 0.1, 1).then([this] { tween(*sign, 0, {.x = 7}); });
    tween(*sign, 1, {.x = 100}); // is updated after the first tween in the same frame
    advance(1);
    EXPECT_EQ(sign->x(), 7);
}

TEST_F(TweensTest, continue_from_the_progress_that_was_set)
{
    Tween way = tween(*sign, 1, {.x = 10}, Ease::linear).then(&TweensTest::recordCall, 'e');
    advance(0.5);
    // Takes effect at once, without waiting for the next frame; the remaining 0.9 seconds then run
    // as usual.
    way.setProgress(0.1);
    EXPECT_NEAR(sign->x(), 1, 1e-9);
    advance(1);
    EXPECT_EQ(calls, "e");
    way.setProgress(0.5); // also possible after the end
    advance(0.25);
    EXPECT_NEAR(sign->x(), 7.5, 1e-9);
    way.pause();
    // A paused tween also jumps to the new place, but stays paused there.
    way.setProgress(0.2);
    advance(1);
    EXPECT_NEAR(sign->x(), 2, 1e-9);
}

TEST_F(TweensTest, can_be_repeated_to_and_fro_and_forever)
{
    // Three repetitions are four runs, to and fro, so x is back at 0 after 0.4 s.
    tween(*sign, 0.1, {.x = 10}, Ease::linear).repeat(3).alternatingDirection().then(&TweensTest::recordCall, 'e');
    // The second run starts after a pause of 0.1 s, that is from 0.2 to 0.3 s, and begins at 0
    // again.
    tween(*sign, 0.1, {.y = 10}, Ease::linear).repeat(1, 0.1);
    Tween endless = tween(*sign, 0.1, {.alpha = 0}, Ease::linear).repeat(Tween::FOREVER).alternatingDirection();
    advance(0.15);
    EXPECT_NEAR(sign->x(), 5, 1e-9);
    EXPECT_EQ(sign->y(), 10);
    advance(0.1);
    EXPECT_NEAR(sign->x(), 5, 1e-9);
    EXPECT_NEAR(sign->y(), 5, 1e-9);
    EXPECT_EQ(calls, "");
    advance(0.15);
    EXPECT_EQ(sign->x(), 0);
    EXPECT_EQ(calls, "e");
    advance(100.05);
    // 100.45 s are 1004.5 runs of 0.1 s, so alpha is in the middle of one. The tolerance covers
    // the rounding errors of some 10000 frames.
    EXPECT_NEAR(sign->alpha(), 0.5, 1e-6);
    // An endless tween has no last run, but finish() still takes it to its target value.
    endless.finish();
    EXPECT_EQ(sign->alpha(), 0);
    EXPECT_FALSE(endless.isUnfinished());
}

TEST_F(TweensTest, can_be_paused_finished_and_restarted)
{
    Tween opening = tweenFrom(*sign, 1, {.y = 100}, Ease::linear).then(&TweensTest::recordCall, 'o');
    advance(0.25);
    opening.pause();
    advance(5);
    EXPECT_NEAR(sign->y(), 75, 1e-9);
    // Also works while the tween is paused; it sets the end value and makes the call at once.
    opening.finish();
    EXPECT_EQ(sign->y(), 0);
    EXPECT_EQ(calls, "o");
    // Sets the start value immediately and runs again, although the tween had been paused before
    // it ended.
    opening.restart();
    EXPECT_EQ(sign->y(), 100);
    advance(1);
    EXPECT_EQ(calls, "oo");
    opening.restart();
    advance(0.5);
    // Unlike finish(), this leaves the value where it is and makes no call.
    opening.stop();
    advance(1);
    EXPECT_EQ(calls, "oo");
    EXPECT_FALSE(opening.isUnfinished());
}

TEST_F(TweensTest, stop_without_a_call_when_target_or_owner_is_disposed)
{
    tween(*sign, 1, {.x = 100}).atStep(&TweensTest::recordCall, '.').then(&TweensTest::recordCall, 'e');
    frame(0.1);
    sign->dispose();
    // `sign` still holds a reference, so the disposed object can be read.
    const double x = sign->x();
    advance(2);
    EXPECT_EQ(calls, ".");
    EXPECT_EQ(sign->x(), x);

    struct View : Container {
        std::string& calls;
        explicit View(std::string& calls) : calls(calls) {}
        void begin()
        {
            // The view is both target and owner, and it disposes itself in the first step of its
            // own tween. Neither the end of the tween nor the delayed call may reach it
            // afterwards.
            tween(*this, 1, {.x = 100}).atStep(&View::close).then(&View::tell);
            later(0.1, &View::tell);
        }
        void close() { dispose(); }
        void tell() { calls += 'v'; }
    };
    const auto view = make<View>(calls);
    view->begin();
    advance(2);
    EXPECT_EQ(calls, ".");
}

TEST_F(TweensTest, delayed_calls_are_made_in_the_order_of_their_times)
{
    later(0.03, &TweensTest::recordCall, 'c');
    later(0.01, &TweensTest::recordCall, 'a');
    later(0.03, &TweensTest::recordCall, 'd');
    later(0.02, &TweensTest::recordCall, 'b');
    // The inner call has a negative delay but is made during a frame, so it must wait for the next
    // one and cannot run before the calls that are already due.
    later(0, [this] { later(-1, &TweensTest::recordCall, '2'), recordCall('1'); });
    EXPECT_EQ(calls, "");
    // All calls are due in this one frame and come in the order of their times; "c" and "d" have
    // the same time and keep the order in which they were requested.
    frame(0.05);
    EXPECT_EQ(calls, "1abcd");
    frame(0.05);
    EXPECT_EQ(calls, "1abcd2");
}

TEST_F(TweensTest, delayed_calls_can_be_cancelled_and_paused)
{
    DelayedCall kept = later(0.1, &TweensTest::recordCall, 'a');
    DelayedCall cancelled = later(0.1, [this] { recordCall('!'); });
    later(0.1, &TweensTest::advance, 1, 1);
    // Calls are found by their function, whatever their arguments are.
    EXPECT_TRUE(isCallScheduled(&TweensTest::recordCall));
    cancelled.cancel();
    // Cancels by function, without the handle that `cancelled` needs.
    cancelLater(&TweensTest::advance);
    EXPECT_FALSE(isCallScheduled(&TweensTest::advance));
    kept.pause();
    advance(1);
    EXPECT_TRUE(kept.isPending());
    EXPECT_EQ(calls, "");
    kept.resume();
    // The call was paused before any time had passed, so the whole 0.1 s is still to come.
    advance(0.09);
    EXPECT_EQ(calls, "");
    advance(0.01);
    EXPECT_EQ(calls, "a");
    EXPECT_FALSE(kept.isPending());
    EXPECT_FALSE(isCallScheduled(&TweensTest::recordCall));
}

TEST_F(TweensTest, pause_stops_tweens_but_not_timers)
{
    tween(*sign, 1, {.x = 100}, Ease::linear);
    later(0.5, &TweensTest::recordCall, 'd');
    timer(500ms, &TweensTest::recordCall, 't');
    advance(0.2);
    tweens.pause();
    // A call requested during the pause starts its delay when the tweens resume.
    later(0.1, &TweensTest::recordCall, 'w');
    advance(5);
    // The timer goes on, while both delayed calls have to wait.
    EXPECT_EQ(calls, "t");
    clock.advance(1000); // the device slept
    tweens.resume();
    EXPECT_NEAR(sign->x(), 20, 1e-9);
    advance(0.1);
    EXPECT_EQ(calls, "tw");
    EXPECT_NEAR(sign->x(), 30, 1e-9);
    // "d" has now waited 0.2 s before the pause and 0.3 s after it.
    advance(0.2);
    EXPECT_EQ(calls, "twd");
}

TEST_F(TweensTest, a_timeline_repeats_its_tweens_at_their_offsets)
{
    // Without an offset, a tween is added at the end of those before it: x moves from 0 to 0.2 s
    // and back until 0.4 s. The y tween runs from 0.1 to 0.5 s and so sets the duration.
    Timeline line = timeline()
                        .add(tween(*sign, 0.2, {.x = 10}, Ease::linear))
                        .add(tween(*sign, 0.2, {.x = 0}, Ease::linear))
                        .add(tween(*sign, 0.4, {.y = 40}, Ease::linear), 0.1)
                        .call(0.3, &TweensTest::recordCall, 'c')
                        .repeat(1, 0.5)
                        .then(&TweensTest::recordCall, 'e');
    EXPECT_DOUBLE_EQ(line.duration(), 0.5);
    // The second run must start from the original values again, although y was left at 40; it adds
    // another "c" and then the final "e".
    for (const char* const heard : {"c", "cce"}) {
        advance(0.3);
        EXPECT_NEAR(sign->x(), 5, 1e-9);
        EXPECT_NEAR(sign->y(), 20, 1e-9);
        advance(0.2);
        EXPECT_EQ(sign->position(), (Point{0, 40}));
        EXPECT_EQ(calls, heard);
        // This is the pause between the two runs; after the second run nothing is left to happen.
        advance(0.5);
    }
    EXPECT_FALSE(line.isUnfinished());

    line.restart();
    advance(0.1);
    line.stop();
    EXPECT_FALSE(tweens.hasRunningTween(*sign));
    advance(1);
    // The stop after 0.1 s leaves x halfway on its first tween.
    EXPECT_NEAR(sign->x(), 5, 1e-9);
}

TEST_F(TweensTest, a_path_passes_its_points_at_an_even_speed)
{
    Path path = Path::through({{100, 0}, {100, 100}, {0, 100}});
    // The points do not include the start, which a tween takes from the position of its object.
    path.setStart({0, 0});
    double minDistance[3] = {1e9, 1e9, 1e9}, longest = 0, shortest = 1e9;
    const Point points[3] = {{100, 0}, {100, 100}, {0, 100}};
    // Equal steps in progress should be equal steps in space, so the longest and the shortest of
    // 400 are compared.
    for (int i = 0; i < 400; ++i) {
        const Point place = path.positionAt(i / 400.0);
        const double step = (path.positionAt((i + 1) / 400.0) - place).length();
        longest = std::max(longest, step), shortest = std::min(shortest, step);
        // The path is at least 300 units long, so its samples can miss a point slightly even if
        // the curve passes through it.
        for (int p = 0; p < 3; ++p)
            minDistance[p] = std::min(minDistance[p], (place - points[p]).length());
    }
    EXPECT_LT(longest / shortest, 1.3);
    for (const double distance : minDistance)
        EXPECT_LT(distance, 1);

    tween(*sign, 1, {.path = Path::bezier({{50, -100}, {100, 0}}), .scale = 3}, Ease::linear);
    advance(0.5);
    EXPECT_NEAR(sign->x(), 50, 1);
    // With one control point, the middle of the curve is half the control point plus a quarter of
    // each end: 0.5 * -100 = -50.
    EXPECT_NEAR(sign->y(), -50, 1);
    EXPECT_NEAR(sign->scaleY(), 2, 1e-9);
    advance(0.5);
    EXPECT_EQ(sign->position(), (Point{100, 0}));

    // The path is followed backwards: the object jumps to its last point and returns to where it
    // was, at (100, 0).
    Tween back = tweenFrom(*sign, 1, {.path = Path::through({{200, 50}, {300, 0}})}, Ease::linear);
    EXPECT_EQ(sign->position(), (Point{300, 0}));
    back.setProgress(0.5);
    EXPECT_NEAR(sign->x(), 200, 15);
    advance(0.5);
    EXPECT_EQ(sign->position(), (Point{100, 0}));
}

TEST_F(TweensTest, stay_synchronised_with_timers_for_ten_minutes)
{
    int seconds = 0;
    double apart = 0;
    // Each call requests the next one, so the function must refer to itself, and the variables it
    // captures must outlive the loop below.
    std::function<void()> again = [&] {
        if (++seconds < 600)
            later(1, again);
    };
    later(1, again);
    // x equals the elapsed seconds, so its difference from the clock is directly the error in
    // seconds.
    tween(*sign, 600, {.x = 600}, Ease::linear);
    Timer timer =
        repeat(1s, [&] { apart = std::max(apart, std::abs(sign->x() - static_cast<double>(clock.seconds()))); });
    // Three frames add up to 0.05 s exactly, so 36000 frames are 600 s.
    for (int i = 0; i < 600 * 60; ++i)
        frame(i % 3 == 0 ? 0.016666 : 0.016667);
    EXPECT_EQ(timer.count(), 600);
    EXPECT_LT(apart, 0.02); // one frame, since timers are updated before tweens
    EXPECT_NEAR(sign->x(), 600, 1e-6);
    EXPECT_GE(seconds, 590); // each call comes up to a frame late, and these delays add up
}

TEST(EaseTest, starts_at_0_and_ends_at_1)
{
    const struct {
        Ease ease;
        // The expected value at 0.5, which tells the curves apart, since they all share the same
        // ends. For example, quadIn gives 0.5 * 0.5 = 0.25 and quadOut 1 - 0.25 = 0.75. The back
        // curves leave the range from 0 to 1, and without overshoot backIn equals cubicIn.
        double half;
    } eases[] = {{Ease::linear, 0.5},
                 {Ease::quadIn, 0.25},
                 {Ease::quadOut, 0.75},
                 {Ease::quadInOut, 0.5},
                 {Ease::cubicIn, 0.125},
                 {Ease::cubicOut, 0.875},
                 {Ease::cubicInOut, 0.5},
                 {Ease::circIn, 0.134},
                 {Ease::circOut, 0.866},
                 {Ease::circInOut, 0.5},
                 {Ease::backIn, -0.088},
                 {Ease::backOut, 1.088},
                 {Ease::backIn.withOvershoot(0), 0.125},
                 {Ease::bounceOut, 0.766},
                 {Ease::bounceInOut, 0.5}};
    for (const auto& [ease, half] : eases) {
        EXPECT_NEAR(ease(0), 0, 1e-9);
        EXPECT_NEAR(ease(0.5), half, 0.001);
        EXPECT_NEAR(ease(1), 1, 1e-9);
    }
}
