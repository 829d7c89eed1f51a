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

    void note(char what) { calls += what; }

    void frame(double seconds)
    {
        clock.advance(seconds);
        timers.update();
        tweens.update();
    }
    void pass(double seconds, double step = 0.01)
    {
        for (int i = 0; i < std::lround(seconds / step); ++i)
            frame(step);
    }
};

struct Dial : Container {
    double value() const { return _value; }
    void setValue(double value) { _value = value; }
    int frame() const { return _frame; }
    void setFrame(int frame) { _frame = frame; }

private:
    double _value = 0;
    int _frame = 1;
};

} // namespace

TEST_F(TweensTest, move_from_what_they_find_when_they_start)
{
    tween(*sign, 1, {.x = 100}, Ease::linear).after(0.5).then(&TweensTest::note, 'e');
    sign->setX(20);
    pass(0.4);
    sign->setX(50);
    pass(0.6);
    EXPECT_NEAR(sign->x(), 75, 1e-9);
    pass(0.5);
    EXPECT_EQ(sign->x(), 100);
    EXPECT_EQ(calls, "e");
    pass(1);
    EXPECT_EQ(calls, "e");
}

TEST_F(TweensTest, from_values_apply_at_once_even_while_it_waits)
{
    sign->setPosition(5, 30);
    tweenFrom(*sign, 1, {.y = 90, .alpha = 0}, Ease::linear).after(1);
    EXPECT_EQ(sign->y(), 90);
    EXPECT_EQ(sign->alpha(), 0);
    pass(1.5);
    EXPECT_NEAR(sign->y(), 60, 1e-9);
    EXPECT_NEAR(sign->alpha(), 0.5, 1e-9);
    pass(0.5);
    EXPECT_EQ(sign->position(), (Point{5, 30}));
}

TEST_F(TweensTest, of_no_time_act_at_once_or_after_their_delay)
{
    tween(*sign, 0, {.x = 7}).then(&TweensTest::note, 'a');
    EXPECT_EQ(sign->x(), 7);
    EXPECT_EQ(calls, "a");
    tween(*sign, 0, {.x = 9}).after(0.5).then(&TweensTest::note, 'b');
    EXPECT_EQ(sign->x(), 7);
    pass(0.49);
    EXPECT_EQ(calls, "a");
    pass(0.01);
    EXPECT_EQ(sign->x(), 9);
    EXPECT_EQ(calls, "ab");
}

TEST_F(TweensTest, move_numbers_lists_setters_and_methods)
{
    double number = 10;
    std::vector<double> list{0, 0, 5};
    const auto dial = make<Dial>();
    std::vector<double> steps;
    tween(number, 1, 20, Ease::linear);
    tween(list, 1, {10, 20}, Ease::linear);
    tween<&Dial::value, &Dial::setValue>(*dial, 1, 100, Ease::linear);
    tween<&Dial::frame, &Dial::setFrame>(*dial, 1, 10, Ease::linear);
    tween([&](double step) { steps.push_back(step); }, 1, -1, 1, Ease::linear);
    pass(0.5, 0.25);
    EXPECT_EQ(number, 15);
    EXPECT_EQ(list, (std::vector<double>{5, 10, 5}));
    EXPECT_EQ(dial->value(), 50);
    EXPECT_EQ(dial->frame(), 5);
    list.resize(1); // a shorter list is no harm
    pass(0.5, 0.25);
    EXPECT_EQ(list, std::vector<double>{10});
    EXPECT_EQ(steps, (std::vector<double>{-0.5, 0, 0.5, 1}));
}

TEST_F(TweensTest, a_newer_one_takes_only_what_both_move_and_only_once_it_starts)
{
    tween(*sign, 1, {.x = 100, .y = 100}, Ease::linear).then(&TweensTest::note, 'a');
    tween(*sign, 1, {.x = 0, .alpha = 0}, Ease::linear).after(0.5).then(&TweensTest::note, 'b');
    pass(0.5);
    EXPECT_NEAR(sign->x(), 50, 1e-9);
    pass(0.5);
    EXPECT_NEAR(sign->x(), 25, 1e-9);
    EXPECT_EQ(sign->y(), 100);
    EXPECT_EQ(calls, "a");
    tween(*sign, 1, {.x = 7, .alpha = 1}); // takes all of the second, which ends without its call
    pass(2);
    EXPECT_EQ(calls, "a");
    EXPECT_EQ(sign->x(), 7);
}

TEST_F(TweensTest, one_of_no_time_takes_over_when_it_acts_and_not_while_it_waits)
{
    tween(*sign, 1, {.x = 100, .y = 100}, Ease::linear);
    tween(*sign, 0, {.x = -1}).after(0.5);
    timeline().add(tween(*sign, 0, {.y = -1}), 0.7);
    pass(0.4);
    EXPECT_NEAR(sign->x(), 40, 1e-9);
    pass(0.2);
    EXPECT_EQ(sign->x(), -1);
    EXPECT_NEAR(sign->y(), 60, 1e-9);
    pass(1);
    EXPECT_EQ(sign->position(), (Point{-1, -1}));

    double other = 0;
    tween(other, 0.1, 1).then([this] { tween(*sign, 0, {.x = 7}); });
    tween(*sign, 1, {.x = 100}); // would move on in the same frame
    pass(1);
    EXPECT_EQ(sign->x(), 7);
}

TEST_F(TweensTest, go_on_from_a_progress_that_is_set)
{
    Tween way = tween(*sign, 1, {.x = 10}, Ease::linear).then(&TweensTest::note, 'e');
    pass(0.5);
    way.setProgress(0.1);
    EXPECT_NEAR(sign->x(), 1, 1e-9);
    pass(1);
    EXPECT_EQ(calls, "e");
    way.setProgress(0.5); // also after the end
    pass(0.25);
    EXPECT_NEAR(sign->x(), 7.5, 1e-9);
    way.pause();
    way.setProgress(0.2);
    pass(1);
    EXPECT_NEAR(sign->x(), 2, 1e-9);
}

TEST_F(TweensTest, repeat_with_return_and_for_ever)
{
    tween(*sign, 0.1, {.x = 10}, Ease::linear).repeat(3).returning().then(&TweensTest::note, 'e');
    tween(*sign, 0.1, {.y = 10}, Ease::linear).repeat(1, 0.1);
    Tween endless = tween(*sign, 0.1, {.alpha = 0}, Ease::linear).repeat(Tween::FOREVER).returning();
    pass(0.15);
    EXPECT_NEAR(sign->x(), 5, 1e-9);
    EXPECT_EQ(sign->y(), 10);
    pass(0.1);
    EXPECT_NEAR(sign->x(), 5, 1e-9);
    EXPECT_NEAR(sign->y(), 5, 1e-9);
    EXPECT_EQ(calls, "");
    pass(0.15);
    EXPECT_EQ(sign->x(), 0);
    EXPECT_EQ(calls, "e");
    pass(100.05);
    EXPECT_NEAR(sign->alpha(), 0.5, 1e-6);
    endless.finish();
    EXPECT_EQ(sign->alpha(), 0);
    EXPECT_FALSE(endless.isPending());
}

TEST_F(TweensTest, are_paused_finished_and_restarted)
{
    Tween opening = tweenFrom(*sign, 1, {.y = 100}, Ease::linear).then(&TweensTest::note, 'o');
    pass(0.25);
    opening.pause();
    pass(5);
    EXPECT_NEAR(sign->y(), 75, 1e-9);
    opening.finish();
    EXPECT_EQ(sign->y(), 0);
    EXPECT_EQ(calls, "o");
    opening.restart();
    EXPECT_EQ(sign->y(), 100);
    pass(1);
    EXPECT_EQ(calls, "oo");
    opening.restart();
    pass(0.5);
    opening.stop();
    pass(1);
    EXPECT_EQ(calls, "oo");
    EXPECT_FALSE(opening.isPending());
}

TEST_F(TweensTest, a_target_or_owner_that_is_gone_ends_them_silently)
{
    tween(*sign, 1, {.x = 100}).atStep(&TweensTest::note, '.').then(&TweensTest::note, 'e');
    frame(0.1);
    sign->dispose();
    const double x = sign->x();
    pass(2);
    EXPECT_EQ(calls, ".");
    EXPECT_EQ(sign->x(), x);

    struct View : Container {
        std::string& calls;
        explicit View(std::string& calls) : calls(calls) {}
        void begin()
        {
            tween(*this, 1, {.x = 100}).atStep(&View::close).then(&View::tell);
            later(0.1, &View::tell);
        }
        void close() { dispose(); }
        void tell() { calls += 'v'; }
    };
    const auto view = make<View>(calls);
    view->begin();
    pass(2);
    EXPECT_EQ(calls, ".");
}

TEST_F(TweensTest, delayed_calls_come_by_due_time_then_by_age)
{
    later(0.03, &TweensTest::note, 'c');
    later(0.01, &TweensTest::note, 'a');
    later(0.03, &TweensTest::note, 'd');
    later(0.02, &TweensTest::note, 'b');
    later(0, [this] { later(-1, &TweensTest::note, '2'), note('1'); });
    EXPECT_EQ(calls, "");
    frame(0.05);
    EXPECT_EQ(calls, "1abcd");
    frame(0.05);
    EXPECT_EQ(calls, "1abcd2");
}

TEST_F(TweensTest, delayed_calls_are_cancelled_paused_and_asked_for)
{
    DelayedCall kept = later(0.1, &TweensTest::note, 'a');
    DelayedCall cancelled = later(0.1, [this] { note('!'); });
    later(0.1, &TweensTest::pass, 1, 1);
    EXPECT_TRUE(isLater(&TweensTest::note));
    cancelled.cancel();
    cancelLater(&TweensTest::pass);
    EXPECT_FALSE(isLater(&TweensTest::pass));
    kept.pause();
    pass(1);
    EXPECT_TRUE(kept.isPending());
    EXPECT_EQ(calls, "");
    kept.resume();
    pass(0.09);
    EXPECT_EQ(calls, "");
    pass(0.01);
    EXPECT_EQ(calls, "a");
    EXPECT_FALSE(kept.isPending());
    EXPECT_FALSE(isLater(&TweensTest::note));
}

TEST_F(TweensTest, all_stand_still_while_the_application_is_inactive_but_timers_run_on)
{
    tween(*sign, 1, {.x = 100}, Ease::linear);
    later(0.5, &TweensTest::note, 'd');
    timer(500ms, &TweensTest::note, 't');
    pass(0.2);
    tweens.pause();
    later(0.1, &TweensTest::note, 'w');
    pass(5);
    EXPECT_EQ(calls, "t");
    clock.advance(1000); // the device slept
    tweens.resume();
    EXPECT_NEAR(sign->x(), 20, 1e-9);
    pass(0.1);
    EXPECT_EQ(calls, "tw");
    EXPECT_NEAR(sign->x(), 30, 1e-9);
    pass(0.2);
    EXPECT_EQ(calls, "twd");
}

TEST_F(TweensTest, a_timeline_plays_its_parts_at_their_offsets_again_and_again)
{
    Timeline line = timeline()
                        .add(tween(*sign, 0.2, {.x = 10}, Ease::linear))
                        .add(tween(*sign, 0.2, {.x = 0}, Ease::linear))
                        .add(tween(*sign, 0.4, {.y = 40}, Ease::linear), 0.1)
                        .call(0.3, &TweensTest::note, 'c')
                        .repeat(1, 0.5)
                        .then(&TweensTest::note, 'e');
    EXPECT_DOUBLE_EQ(line.duration(), 0.5);
    for (const char* const heard : {"c", "cce"}) {
        pass(0.3);
        EXPECT_NEAR(sign->x(), 5, 1e-9);
        EXPECT_NEAR(sign->y(), 20, 1e-9);
        pass(0.2);
        EXPECT_EQ(sign->position(), (Point{0, 40}));
        EXPECT_EQ(calls, heard);
        pass(0.5);
    }
    EXPECT_FALSE(line.isPending());

    line.restart();
    pass(0.1);
    line.stop();
    EXPECT_FALSE(tweens.isMoving(*sign));
    pass(1);
    EXPECT_NEAR(sign->x(), 5, 1e-9);
}

TEST_F(TweensTest, a_path_leads_through_its_points_at_an_even_speed)
{
    Path path = Path::through({{100, 0}, {100, 100}, {0, 100}});
    path.setOut({0, 0});
    double nearest[3] = {1e9, 1e9, 1e9}, longest = 0, shortest = 1e9;
    const Point points[3] = {{100, 0}, {100, 100}, {0, 100}};
    for (int i = 0; i < 400; ++i) {
        const Point place = path.at(i / 400.0);
        const double step = (path.at((i + 1) / 400.0) - place).length();
        longest = std::max(longest, step), shortest = std::min(shortest, step);
        for (int p = 0; p < 3; ++p)
            nearest[p] = std::min(nearest[p], (place - points[p]).length());
    }
    EXPECT_LT(longest / shortest, 1.3);
    for (const double distance : nearest)
        EXPECT_LT(distance, 1);

    tween(*sign, 1, {.path = Path::bent({{50, -100}, {100, 0}}), .scale = 3}, Ease::linear);
    pass(0.5);
    EXPECT_NEAR(sign->x(), 50, 1);
    EXPECT_NEAR(sign->y(), -50, 1);
    EXPECT_NEAR(sign->scaleY(), 2, 1e-9);
    pass(0.5);
    EXPECT_EQ(sign->position(), (Point{100, 0}));

    Tween back = tweenFrom(*sign, 1, {.path = Path::through({{200, 50}, {300, 0}})}, Ease::linear);
    EXPECT_EQ(sign->position(), (Point{300, 0}));
    back.setProgress(0.5);
    EXPECT_NEAR(sign->x(), 200, 15);
    pass(0.5);
    EXPECT_EQ(sign->position(), (Point{100, 0}));
}

TEST_F(TweensTest, agree_with_timers_over_ten_minutes)
{
    int seconds = 0;
    double apart = 0;
    std::function<void()> again = [&] {
        if (++seconds < 600)
            later(1, again);
    };
    later(1, again);
    tween(*sign, 600, {.x = 600}, Ease::linear);
    Timer timer =
        repeat(1s, [&] { apart = std::max(apart, std::abs(sign->x() - static_cast<double>(clock.seconds()))); });
    for (int i = 0; i < 600 * 60; ++i)
        frame(i % 3 == 0 ? 0.016666 : 0.016667);
    EXPECT_EQ(timer.count(), 600);
    EXPECT_LT(apart, 0.02); // a frame: the timers come first
    EXPECT_NEAR(sign->x(), 600, 1e-6);
    EXPECT_GE(seconds, 590); // each call adds the rest of its frame
}

TEST(EaseTest, begins_at_0_and_ends_at_1)
{
    const struct {
        Ease ease;
        double half;
    } eases[] = {{Ease::linear, 0.5},         {Ease::quadIn, 0.25},     {Ease::quadOut, 0.75},   {Ease::quadInOut, 0.5},
                 {Ease::cubicIn, 0.125},      {Ease::cubicOut, 0.875},  {Ease::cubicInOut, 0.5}, {Ease::circIn, 0.134},
                 {Ease::circOut, 0.866},      {Ease::circInOut, 0.5},   {Ease::backIn, -0.088},  {Ease::backOut, 1.088},
                 {Ease::backIn.by(0), 0.125}, {Ease::bounceOut, 0.766}, {Ease::bounceInOut, 0.5}};
    for (const auto& [ease, half] : eases) {
        EXPECT_NEAR(ease(0), 0, 1e-9);
        EXPECT_NEAR(ease(0.5), half, 0.001);
        EXPECT_NEAR(ease(1), 1, 1e-9);
    }
}
